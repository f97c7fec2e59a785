// Keeps the target alive until its first source stands here.
