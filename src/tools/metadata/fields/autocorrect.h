// Applies the auto-correction table to one text control, half a second after the user's last key stroke.
// A member of the field editor that owns the control. GUI thread.
#pragma once

#include <QTimer>

class AutoCorrect : public QObject {
    Q_OBJECT

public:
    // A QComboBox, a QLineEdit or a QPlainTextEdit. Called once.
    void attach(QWidget *control);
    // The program is about to put another text into the control.
    void stop() { timer.stop(); }

    bool enabled = true; // off while the program changes the text

private slots:
    void onTextChanged();
    void onAutoTimer();

private:
    QTimer timer;
    QWidget *widget = nullptr;
};
