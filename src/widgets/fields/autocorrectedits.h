// Text fields that apply the auto-correction table half a second after the last change.
#pragma once

#include <QComboBox>
#include <QLineEdit>
#include <QTimer>

// Every word of the text corrected; with `wordStart` only the words right behind such a character, which goes
// when its word is replaced.
QString autoCorrectedText(const QString &text, QChar wordStart = QChar());

// The part of a text that this changes. Only that is written, so that the user goes on typing where he was.
struct TextCorrection {
    explicit TextCorrection(const QString &text, QChar wordStart = QChar());
    bool isEmpty() const { return length == 0 && replacement.isEmpty(); }
    int placeAfterwards(int cursor) const;
    void applyTo(QLineEdit *line) const;

    int start = 0, length;
    QString replacement;
};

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
