#include "widgets/fields/myfixedcombobox.h"

#include <QAbstractItemView>
#include <QScreen>

void MyFixedComboBox::showPopup()
{
    const int room = screen()->availableGeometry().width() - 2; // inside the list's frame
    const int needed = view()->sizeHintForColumn(0) + style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    view()->setMinimumWidth(qMin(needed, room));
    QComboBox::showPopup();
}

#include "moc_myfixedcombobox.cpp"
