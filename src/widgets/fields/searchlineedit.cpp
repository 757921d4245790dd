#include "widgets/fields/searchlineedit.h"

SearchLineEdit::SearchLineEdit(QWidget *parent)
    : QLineEdit(parent)
{
    setClearButtonEnabled(true);
    setPlaceholderText(tr("Quick filter"));
}

#include "moc_searchlineedit.cpp"
