#include "views/files/options/myformatcombobox.h"

#include "core/formatlists.h"

MyFormatComboBox::MyFormatComboBox(QWidget *parent)
    : QComboBox(parent)
{
    setMaxVisibleItems(20);
    connect(this, qOverload<int>(&QComboBox::currentIndexChanged), this,
        [this] { emit formatChanged(currentFormatIndex(this)); });
}

#include "moc_myformatcombobox.cpp"
