// A field for a name template, with a history and a button for the menu of placeholders.
#pragma once

#include <QWidget>

class QComboBox;

class MyTemplateComboEdit : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QStringList history READ history WRITE addHistory USER true)

public:
    explicit MyTemplateComboEdit(QWidget *parent = nullptr);

    QString templateText() const;
    // The template in use, then at most count entries; -1 takes all.
    QStringList history(int count = -1) const;
    void addHistory(const QStringList &templates);

    int menuFlags; // TemplateMenuFlag bits

public slots:
    void setTemplate(const QString &text);

signals:
    void templateChanged(const QString &text);

private:
    QComboBox *combo;
};
