/*
 * Wraps Qt's modal file dialogs and turns a URL into a local path.
 */
#include "app/core/filedialogs.h"

#include "app/core/formatlists.h"

#include <QDebug>
#include <QFileDialog>

QString openImageFilter(QWidget *parent, const QString &folder)
{
    QMap<QString, int> formats;
    const QString filter
        = QCoreApplication::translate("Misc", "All Files") + " (*);;" + writeFormatsFilter(formats, false);
    return QFileDialog::getOpenFileName(parent, QCoreApplication::translate("Misc", "Open Image"), folder, filter);
}

QString chooseDirectory(QWidget *parent, const QString &startFolder)
{
    // Shared by all callers for the life of the process; an empty startFolder makes the dialog
    // start at the previous result.
    static QString lastChosen;
    lastChosen = QDir::fromNativeSeparators(QFileDialog::getExistingDirectory(parent,
        QCoreApplication::translate("Misc", "Choose a directory"), startFolder.isEmpty() ? lastChosen : startFolder));
    return lastChosen;
}

QString shellItemFromUrl(const QUrl &url)
{
    // A URL of another scheme, such as http, is only logged here; toLocalFile() then yields an
    // empty string.
    if (!url.isLocalFile())
        qWarning() << "shellItem"
                   << ": Unhandled scheme: " << url.scheme();
    return url.toLocalFile();
}
