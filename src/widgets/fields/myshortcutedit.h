// A key-sequence editor that reports the sequence once the user has finished it.
#pragma once

#include <QKeySequenceEdit>

class MyShortcutEdit : public QKeySequenceEdit {
    Q_OBJECT

public:
    explicit MyShortcutEdit(QWidget *parent = nullptr);

signals:
    void keyChanged(const QKeySequence &key);
};
