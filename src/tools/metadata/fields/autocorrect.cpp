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
    const QScopedValueRollback<bool> ownChange(enabled, false);
    auto *combo = qobject_cast<QComboBox *>(widget);
    if (auto *line = combo ? combo->lineEdit() : qobject_cast<QLineEdit *>(widget)) {
        TextCorrection(line->text(), wordStart).applyTo(line);
    } else if (auto *edit = qobject_cast<QPlainTextEdit *>(widget)) {
        const TextCorrection correction(edit->toPlainText(), wordStart);
        if (correction.isEmpty())
            return;
        QTextCursor place = edit->textCursor();
        const int cursor = correction.placeAfterwards(place.position());
        place.setPosition(correction.start);
        place.setPosition(correction.start + correction.length, QTextCursor::KeepAnchor);
        place.insertText(correction.replacement);
        place.setPosition(cursor);
        edit->setTextCursor(place);
    }
}

#include "moc_autocorrect.cpp"
