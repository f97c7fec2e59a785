#pragma once

class QLineEdit;
class QToolButton;

// Lets a field take only what can be a disc's label. The button shows its tool tip, which tells the rule, at
// once when it is pressed.
void SetUpDiscLabel(QLineEdit* field, QToolButton* tip);
