#include "tools/create/creationprocess.h"

#include "items/maintenance/progressdialogs.h"

#include <QMessageBox>
#include <QProgressBar>

static QString listOfFiles(const QString &title, const QStringList &files)
{
    const int shownFiles = 12;
    QString text = title + '\n' + files.mid(0, shownFiles).join('\n');
    if (files.size() > shownFiles)
        text += "\n...";
    return text;
}

void CreationProcess::reportFailures(QWidget *parent) const
{
    QStringList parts;
    if (!unwritten.isEmpty())
        parts += listOfFiles(tr("An error occurred during saving!"), unwritten);
    if (!unreadable.isEmpty())
        parts += listOfFiles(tr("%n file(s) could not be read:", nullptr, unreadable.size()), unreadable);
    if (parts.isEmpty())
        return;
    QMessageBox box(QMessageBox::Warning, tr("Error"), parts.join("\n\n"), QMessageBox::Ok, parent);
    box.setTextFormat(Qt::PlainText);
    box.exec();
}

void CreationProcess::runModally(QWidget *parent, const QString &title)
{
    MyProgressDialogEx window(title, tr("Abort"), parent);
    auto *bar = window.findChild<QProgressBar *>();
    connect(&window, &QProgressDialog::canceled, this, &CreationProcess::stopIt);
    connect(this, &QThread::finished, &window, &QDialog::reject);
    // Not through the dialog, which would handle events at each step.
    connect(this, &MyProgressThreadBase::progressStarted, bar, &QProgressBar::setMaximum);
    connect(this, &MyProgressThreadBase::progressChanged, bar, &QProgressBar::setValue);
    start(QThread::InheritPriority);
    window.exec();
    wait(); // Abort closes the window at once
}

QString numberedName(const QString &nameTemplate, int number)
{
    const int first = nameTemplate.indexOf('#');
    if (first < 0)
        return nameTemplate + QString::number(number);
    int last = first;
    while (last < nameTemplate.size() && nameTemplate[last] == '#')
        ++last;
    return nameTemplate.left(first) + QString::number(number).rightJustified(last - first, '0') + nameTemplate.mid(last);
}

#include "moc_creationprocess.cpp"
