// A choice that reads as a word of the sentence around it. A click drops down the others.
#pragma once

#include <QLabel>

class MyChoiceLink : public QLabel {
    Q_OBJECT

public:
    explicit MyChoiceLink(QWidget *parent = nullptr);

    void setChoices(const QStringList &texts);
    void setIndex(int newIndex); // emits nothing
    int index() const { return current; }

signals:
    void indexChanged(int index);

private slots:
    void onLinkActivated();

private:
    QStringList choices;
    int current = 0;
};
