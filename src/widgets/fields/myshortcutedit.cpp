#include "widgets/fields/myshortcutedit.h"

MyShortcutEdit::MyShortcutEdit(QWidget *parent)
    : QKeySequenceEdit(parent)
{
    connect(this, &QKeySequenceEdit::editingFinished, this, [this] { emit keyChanged(keySequence()); });
}

#include "moc_myshortcutedit.cpp"
