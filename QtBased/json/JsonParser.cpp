/*
 * A table-driven shift-reduce parser. A shift puts a token's state and value on the stacks; a
 * reduction folds the topmost symbols into one and looks up the state that follows. Containers
 * grow in the map and list stacks and become values when they are closed. The root rule stores the
 * result, while a failure keeps a message and the lexer's place for errorMessage().
 */
#include "QtBased/json/JsonParser.h"

#include "QtBased/json/JsonLexer.h"
#include "QtBased/json/jsongrammar_p.h"

namespace {

// A tree is freed, and written, by one call for each level: some 100,000 would overflow the stack.
constexpr int kMaxDepth = 10000;

// JsonGrammar's rules, in their order.
enum Rule {
  // reduce() gets its rule numbers straight from the tables, so a changed order here would run the
  // wrong action.
  e_Root,
  e_False,
  e_True,
  e_Null,
  e_Object,
  e_Array,
  e_Number,
  e_String,
  e_EmptyObject,
  e_Members,
  e_FirstMember,
  e_NextMember,
  e_EmptyArray,
  e_Values,
  e_FirstValue,
  e_NextValue
};

}  // namespace

void JsonParser::reallocateStack() {
  const qsizetype size = states_.isEmpty() ? 128 : 2 * states_.size();
  states_.resize(size);
  values_.resize(size);
  maps_.resize(size);
  lists_.resize(size);
}

bool JsonParser::parse(JsonLexer* lexer) {
  constexpr int none = -1;
  int token = none;
  int depth = 0;
  reallocateStack();
  top_ = 0;
  states_[0] = 0;
  for (;;) {
    const int state = states_[top_];
    // A state without shifts is reduced whatever comes next: nothing is read for it.
    if (token == none && JsonGrammar::action_index[state] != -JsonGrammar::TERMINAL_COUNT)
      token = lexer->lex();
    const int action = JsonGrammar::t_action(state, token);
    if (action == JsonGrammar::ACCEPT_STATE) return true;
    if (action == 0) return fail(*lexer, expected(state));

    if (action > 0) {
      if (token == JsonGrammar::T_LBRACE || token == JsonGrammar::T_LBRACKET) ++depth;
      if (token == JsonGrammar::T_RBRACE || token == JsonGrammar::T_RBRACKET) --depth;
      // The 10,001st open bracket is refused before anything is pushed for it.
      if (depth > kMaxDepth) return fail(*lexer, "Nested too deeply");
      if (++top_ == states_.size()) reallocateStack();
      states_[top_] = action;
      values_[top_] = lexer->value();
      token = none;
    } else {
      // Negative actions are reductions: -1 means rule 0, -3 rule 2.
      const int rule = -action - 1;
      // Leaves top_ on the rule's first symbol. For key, colon and value it goes down by 2.
      top_ -= JsonGrammar::rhs[rule] - 1;
      reduce(rule);
      // The state below that symbol decides where to go on. Nonterminals are numbered after the
      // terminals, hence the subtraction.
      states_[top_] =
          JsonGrammar::nt_action(states_[top_ - 1], JsonGrammar::lhs[rule] - JsonGrammar::TERMINAL_COUNT);
    }
  }
}

// The rule's symbols stand from the top on; their left-hand side takes the place of the first.
void JsonParser::reduce(int rule) {
  // Rules without a case need no work: their value already stands in the right place.
  switch (rule) {
    case e_Root:
      result_ = values_[top_];
      break;
    case e_False:
      values_[top_] = false;
      break;
    case e_True:
      values_[top_] = true;
      break;
    case e_Null:
      values_[top_].clear();
      break;
    case e_EmptyObject:
      values_[top_] = QVariantMap();
      break;
    case e_Members:
      // The members were gathered one place higher, behind the opening brace. Taking them out
      // leaves no second reference to the map on the stack.
      values_[top_] = std::exchange(maps_[top_ + 1], {});
      break;
    case e_FirstMember:
      maps_[top_] = {{values_[top_].toString(), values_[top_ + 2]}};
      break;
    case e_NextMember:
      // From top_ on stand the map, comma, key, colon and value. A repeated key replaces the
      // earlier value: {"a":1,"a":2} keeps 2.
      maps_[top_].insert(values_[top_ + 2].toString(), values_[top_ + 4]);
      break;
    case e_EmptyArray:
      values_[top_] = QVariantList();
      break;
    case e_Values:
      values_[top_] = std::exchange(lists_[top_ + 1], {});
      break;
    case e_FirstValue:
      lists_[top_] = QVariantList{values_[top_]};
      break;
    case e_NextValue:
      lists_[top_].append(values_[top_ + 2]);
      break;
  }
}

// One or two things that could have come; more are no help.
QString JsonParser::expected(int state) {
  QStringList names;
  for (int token = 0; token < JsonGrammar::T_ERROR; ++token)
    if (JsonGrammar::t_action(state, token) > 0) names << QString("'%1'").arg(JsonGrammar::spell[token]);
  return names.isEmpty() || names.size() > 2 ? QString() : "Expected " + names.join(", ");
}

bool JsonParser::fail(const JsonLexer& lexer, const QString& message) {
  message_ = message;
  // The lexer has usually passed the token that didn't fit, so the place is the one behind it.
  line_ = lexer.line();
  position_ = lexer.position();
  return false;
}

QString JsonParser::errorMessage() const {
  return QString("%1 at line %2 pos %3").arg(message_).arg(line_).arg(position_);
}
