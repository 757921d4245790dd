#include "items/operations/consent.h"

#include "core/displaytext.h"
#include "widgets/dlgmessage.h"
#include "widgets/notice.h"

#include <QCoreApplication>

static QString translated(const char *text)
{
    return QCoreApplication::translate("ItemProcess", text);
}

bool Consent::ask(QWidget *parent, const Question &question)
{
    return question.number
        ? DlgMessage::confirm(parent, question.title, question.text, QString(), question.number, question.type)
            == QMessageBox::Ok
        : askUser(parent, question.title, question.text) == QMessageBox::Yes;
}

bool Consent::ask(QWidget *parent)
{
    rehearsal = false;
    const QPointer<QWidget> window = parent;
    const QMap<QString, Question> questions = std::exchange(open, {});
    for (auto entry = questions.begin(); entry != questions.end(); ++entry) {
        Question question = *entry;
        if (forManyFiles)
            question.text += "\n\n" + translated("Your answer holds for all selected files.");
        if (!ask(window, question))
            return false;
        agreed.insert(entry.key());
    }
    return true;
}

void Consent::showWarnings(QWidget *parent)
{
    const QPointer<QWidget> window = parent;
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
    if (agreed.contains(question.text))
        return true;
    open.insert(question.text, question);
    if (!rehearsal)
        waitingFiles.append(path);
    return rehearsal;
}

void Consent::warn(const QString &text, const QString &path)
{
    const QMutexLocker locker(&mutex);
    warnedFiles[text].append(path);
}
