-- `/usr/lib/qt6/libexec/qlalr --no-lines JsonGrammar.g` makes jsongrammar.cpp and jsongrammar_p.h.

%parser JsonGrammar

%token T_STRING "string"
%token T_NUMBER "number"
%token T_LBRACE "{"
%token T_RBRACE "}"
%token T_LBRACKET "["
%token T_RBRACKET "]"
%token T_COLON ":"
%token T_COMMA ","
%token T_FALSE "false"
%token T_TRUE "true"
%token T_NULL "null"
%token T_ERROR "error"

%start Root

Root: Value ;
Value: T_FALSE ;
Value: T_TRUE ;
Value: T_NULL ;
Value: Object ;
Value: Array ;
Value: T_NUMBER ;
Value: T_STRING ;
Object: T_LBRACE T_RBRACE ;
Object: T_LBRACE Members T_RBRACE ;
Members: T_STRING T_COLON Value ;
Members: Members T_COMMA T_STRING T_COLON Value ;
Array: T_LBRACKET T_RBRACKET ;
Array: T_LBRACKET Values T_RBRACKET ;
Values: Value ;
Values: Values T_COMMA Value ;
