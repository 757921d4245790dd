#include "widgets/fields/combohistory.h"

#include <QComboBox>

void moveToTopOfHistory(QComboBox *combo, const QString &text)
{
    const QSignalBlocker blocker(combo);
    if (!text.isEmpty()) {
        combo->removeItem(combo->findText(text));
        combo->insertItem(0, text);
        combo->setCurrentIndex(0);
    }
    combo->setEditText(text);
}
