// An editable combo box as a history, newest first.
#pragma once

class QComboBox;
class QString;

// Makes the text the first and current item. The combo box emits nothing meanwhile.
void moveToTopOfHistory(QComboBox *combo, const QString &text);
