// A path field with a button that opens the file dialog.
#pragma once

#include <QWidget>

class QLineEdit;

class FileEditWidget : public QWidget {
public:
    explicit FileEditWidget(QWidget *parent = nullptr);

    QString caption, filter; // of the file dialog
    QLineEdit *const lineEdit;

private:
    void editPath();
};
