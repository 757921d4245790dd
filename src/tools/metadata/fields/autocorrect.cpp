#include "tools/metadata/fields/autocorrect.h"

#include "core/autocorrectmanager.h"
#include "widgets/fields/autocorrectedits.h"

#include <QPlainTextEdit>
#include <QScopedValueRollback>

static constexpr int correctionDelay = 500;

void AutoCorrect::attach(QWidget *control)
{
    widget = control;
    if (auto *combo = qobject_cast<QComboBox *>(control))
        connect(combo, &QComboBox::editTextChanged, this, &AutoCorrect::onTextChanged);
    else if (auto *line = qobject_cast<QLineEdit *>(control))
        connect(line, &QLineEdit::textChanged, this, &AutoCorrect::onTextChanged);
    else if (auto *edit = qobject_cast<QPlainTextEdit *>(control))
        connect(edit, &QPlainTextEdit::textChanged, this, &AutoCorrect::onTextChanged);
    timer.setSingleShot(true);
    connect(&timer, &QTimer::timeout, this, &AutoCorrect::onAutoTimer);
}

void AutoCorrect::onTextChanged()
{
    if (enabled)
        timer.start(correctionDelay);
}

void AutoCorrect::onAutoTimer()
{
    const QChar wordStart = AutoCorrectManager::instance()->delimiter();
    const auto correct = [&](const QString &typed, const auto &write) {
        const QString text = typed.trimmed(), result = autoCorrectedText(text, wordStart);
        if (result == text)
            return;
        const QScopedValueRollback<bool> ownChange(enabled, false);
        write(result);
    };
    if (auto *combo = qobject_cast<QComboBox *>(widget)) {
        correct(combo->currentText(), [&](const QString &text) { combo->setCurrentText(text); });
    } else if (auto *line = qobject_cast<QLineEdit *>(widget)) {
        correct(line->text(), [&](const QString &text) { line->setText(text); });
    } else if (auto *edit = qobject_cast<QPlainTextEdit *>(widget)) {
        correct(edit->toPlainText(), [&](const QString &text) {
            edit->setPlainText(text);
            edit->moveCursor(QTextCursor::End);
        });
    }
}

#include "moc_autocorrect.cpp"
