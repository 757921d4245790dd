#include "app/core/filedialogs.h"

#include "app/core/savefiledialog.h"

#include <QDebug>

QString getSaveFileName(QWidget *parent, const QString &suggestedPath, int &formatIndex, bool saveCopy)
{
    QString path;
    QPointer<SaveFileDialog> dialog = new SaveFileDialog(parent, suggestedPath, formatIndex);
    dialog->setWindowTitle(
        saveCopy ? QCoreApplication::translate("Misc", "Save a copy") : QCoreApplication::translate("Misc", "Save as"));
    if (dialog->exec() == QDialog::Accepted && dialog) {
        path = dialog->selectedFiles().value(0);
        formatIndex = dialog->selectedFormat();
    }
    delete dialog;
    return path;
}

QString openImageFilter(QWidget *parent, const QString &folder)
{
    QMap<QString, int> formats;
    const QString filter
        = QCoreApplication::translate("Misc", "All Files") + " (*);;" + writeFormatsFilter(formats, false);
    return QFileDialog::getOpenFileName(parent, QCoreApplication::translate("Misc", "Open Image"), folder, filter);
}

QString chooseDirectory(QWidget *parent, const QString &startFolder)
{
    static QString lastChosen;
    lastChosen = QDir::fromNativeSeparators(QFileDialog::getExistingDirectory(parent,
        QCoreApplication::translate("Misc", "Choose a directory"), startFolder.isEmpty() ? lastChosen : startFolder));
    return lastChosen;
}

QString shellItemFromUrl(const QUrl &url)
{
    if (!url.isLocalFile())
        qWarning() << "shellItem"
                   << ": Unhandled scheme: " << url.scheme();
    return url.toLocalFile();
}
