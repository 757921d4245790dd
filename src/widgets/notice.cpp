/*
 * Builds message boxes in one place and asks the questions made from them. newMessageBox() serves
 * both showNotice(), which returns at once, and askUser(), which waits for the answer;
 * showMessage() and confirmWarning() go through askUser(). mayReplace() and mayOpenTabs() ask only
 * when there is something to confirm.
 */
#include "widgets/notice.h"

#include "core/pathparts.h"
#include "widgets/diskanswer.h"

#include <QCoreApplication>
#include <QPointer>

QMessageBox *newMessageBox(QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon,
    QMessageBox::StandardButtons buttons)
{
    auto *box = new QMessageBox(icon, title, text, buttons, parent);
    // Else text that looks like markup, such as a file name with tags, could be rendered instead
    // of shown.
    box->setTextFormat(Qt::PlainText);
    return box;
}

QMessageBox *showNotice(QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon)
{
    QMessageBox *box = newMessageBox(parent, title, text, icon, QMessageBox::Ok);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
    return box;
}

void showMessage(QWidget *parent, const QString &title, const QString &text, QMessageBox::Icon icon)
{
    askUser(parent, title, text, QMessageBox::Ok, QMessageBox::NoButton, icon);
}

QMessageBox::StandardButton askUser(QWidget *parent, const QString &title, const QString &text,
    QMessageBox::StandardButtons buttons, QMessageBox::StandardButton onEnter, QMessageBox::Icon icon)
{
    // exec() handles events, so the box may be deleted along with its parent before it returns.
    const QPointer<QMessageBox> box = newMessageBox(parent, title, text, icon, buttons);
    box->setDefaultButton(onEnter);
    box->exec();
    // A box that is gone or was closed without a button counts as Cancel, which confirmWarning()
    // takes as a no.
    const QMessageBox::StandardButton answer
        = box && box->clickedButton() ? box->standardButton(box->clickedButton()) : QMessageBox::Cancel;
    delete box;
    return answer;
}

bool confirmWarning(QWidget *parent, const QString &title, const QString &text, QMessageBox::StandardButton onEnter)
{
    return askUser(parent, title, text, QMessageBox::Yes | QMessageBox::No, onEnter, QMessageBox::Warning)
        == QMessageBox::Yes;
}

bool mayReplace(QWidget *parent, const QString &title, const QString &path)
{
    const QPointer<QWidget> window = parent;
    const auto file = askForFacts(path);
    // No answer from the disk means no; a file that doesn't exist needs no question.
    return file
        && (!file->exists
            || confirmWarning(window, title,
                QCoreApplication::translate("QFileDialog", "%1 already exists.\nDo you want to replace it?")
                    .arg(fileNameOfPath(path))));
}

bool mayOpenTabs(QWidget *parent, int count)
{
    constexpr int many = 10;
    // Ten tabs open unasked, eleven bring the question.
    return count <= many
        || confirmWarning(parent, QCoreApplication::translate("Lumora", "Open"),
            QCoreApplication::translate(
                "Lumora", "Open %n tabs? Each of them keeps its picture in memory.", nullptr, count));
}
