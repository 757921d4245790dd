/*
 * Line edits that offer matching categories in a pop-up while the user types. keyPressEvent()
 * decides whether a key belongs to the pop-up or to the text, and then refreshes or closes the
 * pop-up. In CategoryLineEdit each edit by the user also hands the typed text to the model of
 * completions.
 */
#include "items/categories/mylineedit.h"

#include "items/categories/categorycompletermodel.h"

void MyCompleter::update(const QString &text)
{
    if (text.isEmpty())
        popup()->hide();
    else
        complete();
}

// Escape is for closing the pop-up, not for the window's shortcut.
bool MyCompleter::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape
        && popup()->isVisible()) {
        // Once accepted, the event comes back as an ordinary key press instead of setting off a
        // shortcut.
        event->accept();
        return true;
    }
    return QCompleter::eventFilter(watched, event);
}

MyLineEdit::MyLineEdit(QWidget *parent)
    : MyLineEdit(true, parent)
{
}

MyLineEdit::MyLineEdit(bool connectInsert, QWidget *parent)
    : AutoCorrectLineEdit(parent)
    , matches(new CategoryCompleterModel(this))
    , popupCompleter(new MyCompleter(matches, this))
{
    // setWidget() leaves the driving of the pop-up to keyPressEvent(), unlike
    // QLineEdit::setCompleter().
    popupCompleter->setWidget(this);
    if (connectInsert)
        connect(
            popupCompleter, qOverload<const QString &>(&QCompleter::activated), this, &MyLineEdit::insertCompletion);
}

void MyLineEdit::closePopup()
{
    popupCompleter->popup()->hide();
}

void MyLineEdit::insertCompletion(const QString &completion)
{
    // setText() doesn't emit textEdited, so the inserted name starts no new search.
    setText(completion);
    selectAll();
}

void MyLineEdit::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool enters = key == Qt::Key_Return || key == Qt::Key_Enter;
    const bool leaves = key == Qt::Key_Escape || key == Qt::Key_Tab || key == Qt::Key_Backtab;
    // Without a chosen row, what was typed counts.
    if (enters && !popupCompleter->popup()->currentIndex().isValid())
        closePopup();
    if ((enters || leaves) && popupCompleter->popup()->isVisible()) {
        // An ignored key goes back to the completer, which then takes the chosen row or closes the
        // pop-up.
        event->ignore();
        return;
    }

    const Qt::KeyboardModifiers modifiers = event->modifiers();
    // Ctrl+E leaves the text alone and just opens the pop-up for it below.
    if (key != Qt::Key_E || modifiers != Qt::ControlModifier)
        AutoCorrectLineEdit::keyPressEvent(event);
    if (enters || leaves || (modifiers && !(modifiers & (Qt::ControlModifier | Qt::ShiftModifier))))
        closePopup();
    else
        popupCompleter->update(text());
}

CategoryLineEdit::CategoryLineEdit(QWidget *parent)
    : MyLineEdit(parent)
{
    // allowCreate is read at every edit, so changing it later takes effect with the next key.
    connect(this, &QLineEdit::textEdited, this,
        [this](const QString &typed) { completions()->setCategories(typed, allowCreate); });
}

#include "moc_mylineedit.cpp"
