// A one-line template, with a button that offers the placeholders.
#pragma once

#include <QWidget>

class QLineEdit;

class MyTemplateLineEdit : public QWidget {
    Q_OBJECT

public:
    explicit MyTemplateLineEdit(QWidget *parent = nullptr);

    QLineEdit *const lineEdit;

public slots:
    void setTemplate(const QString &text);

signals:
    void templateChanged(const QString &text);
};
