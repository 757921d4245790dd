// A combo box whose list shows its texts whole, however narrow the box is.
#pragma once

#include <QComboBox>

class MyFixedComboBox : public QComboBox {
    Q_OBJECT

public:
    explicit MyFixedComboBox(QWidget *parent = nullptr);
    void showPopup() override;
};
