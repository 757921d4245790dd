// A combo box whose list shows its texts whole, however narrow the box is, as far as the screen is wide.
#pragma once

#include <QComboBox>

class MyFixedComboBox : public QComboBox {
    Q_OBJECT

public:
    using QComboBox::QComboBox;

    void showPopup() override;
};
