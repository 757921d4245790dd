/*
 * Collects the questions and warnings that come up while files are changed, and puts them to the
 * user. Workers call has() and warn() under the mutex; between the jobs the GUI thread calls
 * ask(), which turns open questions into agreed ones and ends the rehearsal. The text of a
 * question is its key throughout.
 */
#include "items/operations/consent.h"

#include "core/displaytext.h"
#include "core/pathparts.h"
#include "widgets/dlgmessage.h"
#include "widgets/notice.h"

#include <QCoreApplication>

static QString translated(const char *text)
{
    return QCoreApplication::translate("ItemProcess", text);
}

bool Consent::ask(QWidget *parent, const Question &question)
{
    // Only a question with a number goes to the dialog that can remember the answer. The two
    // dialogs report a yes differently, as Ok or as Yes.
    return question.number
        ? DlgMessage::confirm(parent, question.title, question.text, QString(), question.number, question.type)
            == QMessageBox::Ok
        : askUser(parent, question.title, question.text) == QMessageBox::Yes;
}

QStringList Consent::ask(QWidget *parent, QStringList files)
{
    rehearsal = false;
    // The window may be destroyed while a dialog is open; the pointer is null then, not dangling.
    const QPointer<QWidget> window = parent;
    const QMap<QString, OpenQuestion> questions = std::exchange(open, {});
    for (auto entry = questions.begin(); entry != questions.end(); ++entry) {
        QStringList concerned, others;
        // A no takes the files out for the questions that follow, too. If a and b are refused, a
        // later question about b alone isn't asked.
        for (const QString &file : qAsConst(files))
            (entry->files.contains(file) ? concerned : others).append(file);
        if (concerned.isEmpty())
            continue;
        Question question = entry->question;
        if (forManyFiles) {
            QStringList names;
            std::transform(concerned.begin(), concerned.end(), std::back_inserter(names), fileNameOfPath);
            question.text += "\n\n" + translated("Your answer holds for these files:") + '\n' + firstNames(names);
        }
        if (ask(window, question))
            agreed.insert(entry.key());
        else
            files = others;
    }
    return files;
}

void Consent::showWarnings(QWidget *parent)
{
    const QPointer<QWidget> window = parent;
    // Taken out before they are shown, so a second call doesn't repeat them.
    const auto warnings = std::exchange(warnedFiles, {});
    for (auto warning = warnings.begin(); warning != warnings.end(); ++warning)
        showMessage(window, translated("Info"), warning.key() + "\n\n" + firstNames(*warning));
}

QStringList Consent::takeWaitingFiles()
{
    return std::exchange(waitingFiles, {});
}

bool Consent::has(const Question &question, const QString &path)
{
    const QMutexLocker locker(&mutex);
    // A yes holds for the text, so it also covers files that weren't listed when it was given.
    if (agreed.contains(question.text))
        return true;
    OpenQuestion &asked = open[question.text];
    asked.question = question;
    asked.files.insert(path);
    if (!rehearsal)
        waitingFiles.append(path);
    // In the rehearsal the answer is yes, so that the work goes on and meets its further
    // questions. Afterwards it is no: the file waits, and its question stays open for the next
    // ask().
    return rehearsal;
}

void Consent::warn(const QString &text, const QString &path)
{
    const QMutexLocker locker(&mutex);
    warnedFiles[text].append(path);
}
