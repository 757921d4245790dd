/*
 * Runs a worker thread behind a progress display that can cancel it, and turns the lists of files
 * that the worker filled into a single message. The lists are read without a lock, so
 * reportFailures() belongs after the thread's end. numberedName() makes the names for numbered
 * output files.
 */
#include "tools/create/creationprocess.h"

#include "core/displaytext.h"
#include "core/unsavedwork.h"
#include "items/maintenance/progressdialogs.h"
#include "widgets/notice.h"
#include "widgets/readerthread.h"

#include <QProgressBar>

void CreationProcess::reportFailures(QWidget *parent) const
{
    QStringList parts;
    if (!unwritten.isEmpty())
        parts += tr("An error occurred during saving!") + '\n' + firstNames(unwritten);
    if (!unreadable.isEmpty())
        parts += tr("%n file(s) could not be read:", nullptr, unreadable.size()) + '\n' + firstNames(unreadable);
    if (!savedBeside.isEmpty())
        parts += tr("%n original(s) stay as they are, with a new file beside them, since they would lose:", nullptr,
                     savedBeside.size())
            + '\n' + firstNames(savedBeside);
    if (!parts.isEmpty())
        showMessage(parent, tr("Error"), parts.join("\n\n"));
}

bool CreationProcess::runWithProgress(QWidget *parent, const QString &text)
{
    const UnsavedWork unsavedWork([this] { return !cancelled; }, UnsavedWork::Runs);
    return execReaderWithProgress(this, parent, text);
}

bool CreationProcess::runModally(QWidget *parent, const QString &title)
{
    const UnsavedWork unsavedWork([this] { return !cancelled; }, UnsavedWork::Runs);
    MyProgressDialogEx window(title, tr("Abort"), parent);
    // Connected before the thread starts, or the first progressStarted() could be missed and the
    // bar would have no maximum.
    connect(&window, &QProgressDialog::canceled, this, &CreationProcess::stopIt);
    connect(this, &MyProgressThreadBase::progressStarted, window.bar(), &QProgressBar::setMaximum);
    connect(this, &MyProgressThreadBase::progressChanged, window.bar(), &QProgressBar::setValue);
    window.run(this);
    return waitForEnd(this);
}

QString numberedName(const QString &nameTemplate, int number)
{
    // Only the first run of "#" is replaced: "A##_#" and 5 give "A05_#". A number with more digits
    // than places is kept whole, so "A##" and 123 give "A123".
    const int first = nameTemplate.indexOf('#');
    if (first < 0)
        return nameTemplate + QString::number(number);
    int last = first;
    while (last < nameTemplate.size() && nameTemplate[last] == '#')
        ++last;
    return nameTemplate.left(first) + QString::number(number).rightJustified(last - first, '0')
        + nameTemplate.mid(last);
}

#include "moc_creationprocess.cpp"
