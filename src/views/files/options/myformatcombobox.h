// Combo boxes of image formats. The owner fills them with fillSaveFormatCombo(); the item data is
// the format index.
#pragma once

#include <QComboBox>

class MyFormatComboBox : public QComboBox {
    Q_OBJECT

public:
    explicit MyFormatComboBox(QWidget *parent = nullptr);

signals:
    // -1 for an item that is no format.
    void formatChanged(int formatIndex);
};

class MyReadFormatComboBox : public MyFormatComboBox {
    Q_OBJECT

public:
    explicit MyReadFormatComboBox(QWidget *parent = nullptr)
        : MyFormatComboBox(parent)
    {
    }
};

class MyWriteFormatComboBox : public MyReadFormatComboBox {
    Q_OBJECT

public:
    explicit MyWriteFormatComboBox(QWidget *parent = nullptr)
        : MyReadFormatComboBox(parent)
    {
    }
};
