// Line edits for category names, with a pop-up of matches that their owner fills as the user types. GUI thread.
#pragma once

#include "widgets/fields/autocorrectedits.h"

#include <QCompleter>

class CategoryCompleterModel;

// Shows every row of its model: it is never given a prefix.
class MyCompleter : public QCompleter {
    Q_OBJECT

public:
    using QCompleter::QCompleter;

    void update(const QString &text);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
};

class MyLineEdit : public AutoCorrectLineEdit {
    Q_OBJECT

public:
    explicit MyLineEdit(QWidget *parent = nullptr);
    // Without connectInsert a chosen row is left to the owner.
    MyLineEdit(bool connectInsert, QWidget *parent);

    MyCompleter *completer() const { return popupCompleter; }
    CategoryCompleterModel *completions() const { return matches; }
    void closePopup();

public slots:
    void insertCompletion(const QString &completion);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    CategoryCompleterModel *matches;
    MyCompleter *popupCompleter;
};

// Fills the pop-up by itself.
class CategoryLineEdit : public MyLineEdit {
    Q_OBJECT

public:
    explicit CategoryLineEdit(QWidget *parent = nullptr);

    bool allowCreate = false;
};
