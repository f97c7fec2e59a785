#include <cstdio>

int main() {
  std::fputs("convertworker runs one task of the program and is not started by hand\n", stderr);
  return -1;
}
