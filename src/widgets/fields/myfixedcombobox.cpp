#include "widgets/fields/myfixedcombobox.h"

#include <QAbstractItemView>

MyFixedComboBox::MyFixedComboBox(QWidget *parent)
    : QComboBox(parent)
{
    view()->setTextElideMode(Qt::ElideNone);
}

void MyFixedComboBox::showPopup()
{
    view()->window()->setFixedWidth(qMax(view()->sizeHintForColumn(0) + 8, width()));
    QComboBox::showPopup();
}

#include "moc_myfixedcombobox.cpp"
