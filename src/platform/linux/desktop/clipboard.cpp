/*
 * Offers files on the clipboard in the forms that several desktops read, tells from the same forms
 * whether files found there are to be moved or copied, and prepares an image to outlive the
 * program.
 */
#include "platform/clipboard.h"

#include "platform/fileaddress.h"
#include "platform/trace.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QImage>
#include <QMimeData>
#include <QUrl>

static const char gnomeFiles[] = "x-special/gnome-copied-files";
static const char kdeCut[] = "application/x-kde-cutselection";

void platform::setClipboardFiles(const QStringList &paths, bool cut)
{
    QList<QUrl> addresses;
    // The GNOME form is the verb and then an encoded address on each further line, with no newline
    // after the last.
    QByteArray lines = cut ? "cut" : "copy";
    for (const QString &path : paths) {
        addresses.append(fileAddress(path));
        lines += '\n' + addresses.last().toEncoded();
    }
    auto *data = new QMimeData;
    data->setUrls(addresses);
    data->setData(gnomeFiles, lines);
    data->setData(kdeCut, cut ? "1" : "0");
    data->setText(paths.join('\n'));
    // The clipboard takes ownership of the data, so it must not be deleted here.
    QGuiApplication::clipboard()->setMimeData(data);
}

int platform::clipboardDropEffect()
{
    const QMimeData *data = QGuiApplication::clipboard()->mimeData();
    const QList<QUrl> addresses = data ? data->urls() : QList<QUrl>();
    // This holds for an empty list too. One local file among other addresses is enough to go on.
    if (std::none_of(addresses.begin(), addresses.end(), [](const QUrl &address) { return address.isLocalFile(); }))
        return noFiles;
    // Either mark makes it a move; plain addresses without a mark are copied.
    return data->data(gnomeFiles).startsWith("cut\n") || data->data(kdeCut).startsWith('1') ? moveFiles : copyFiles;
}

void platform::keepClipboardImage()
{
    QClipboard *clipboard = QGuiApplication::clipboard();
    if (!clipboard->ownsClipboard() || !clipboard->mimeData()->hasImage())
        return;
    for (const QString &format : clipboard->mimeData()->formats())
        trace("FORMAT %s\n", qUtf8Printable(format));
    // Qt hands it to the desktop's clipboard manager while the application object goes. By then
    // the pixels that the image may share with the viewer are gone.
    clipboard->setImage(clipboard->image().copy());
}
