// Text fields that apply the auto-correction table half a second after the last change.
#pragma once

#include <QComboBox>
#include <QLineEdit>
#include <QTimer>

// Corrects the word in front of the cursor.
class AutoCorrectLineEdit : public QLineEdit {
    Q_OBJECT

public:
    explicit AutoCorrectLineEdit(QWidget *parent = nullptr);

public slots:
    void onTextChanged();
    void onTimer();

private:
    QTimer timer;
};

// Corrects every word of its edit text.
class AutoCorrectComboBox : public QComboBox {
    Q_OBJECT

public:
    explicit AutoCorrectComboBox(QWidget *parent = nullptr);

public slots:
    void onTextChanged();
    void onTimer();

private:
    QTimer timer;
};
