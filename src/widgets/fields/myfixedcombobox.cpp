#include "widgets/fields/myfixedcombobox.h"

#include <QAbstractItemView>
#include <QEvent>

MyFixedComboBox::MyFixedComboBox(QWidget *parent)
    : QComboBox(parent)
{
    view()->setTextElideMode(Qt::ElideNone);
}

bool MyFixedComboBox::event(QEvent *event)
{
    if (event->type() == QEvent::Resize) {
        if (contentWidth <= 0)
            contentWidth = view()->sizeHintForColumn(0) + 8;
        view()->window()->setFixedWidth(qMax(contentWidth, width()));
    }
    return QComboBox::event(event);
}

#include "moc_myfixedcombobox.cpp"
