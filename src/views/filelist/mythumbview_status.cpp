// The lines that a MyThumbView gives the status bar. No file is opened for them.
#include "views/filelist/mythumbview.h"

#include "core/displaytext.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "image/zovfileinfo.h"
#include "items/categories/catalogrequest.h"
#include "items/model/itemlabels.h"
#include "items/model/itemmodel.h"
#include "items/model/itemselectionmodel.h"
#include "platform/volumes.h"
#include "widgets/diskanswer.h"

namespace {
enum StatusLine {
    NameLine = 0x1,
    DimensionsLine = 0x2,
    PrintSizeLine = 0x4,
    FileSizeLine = 0x8,
    DateLine = 0x10,
    CommentLine = 0x20,
    DescriptionLine = 0x40,
};
} // namespace

QString firstLineEllipsis(const QString &text)
{
    const int end = text.indexOf('\n');
    return end < 0 ? text : text.left(end).trimmed() + "...";
}

static QString withSize(const QString &text, qint64 bytes)
{
    QString number, unit;
    formatFileSize(bytes, number, unit);
    return text.arg(number, unit);
}

static qint64 sizeOf(const ItemData *item)
{
    return item->isDir() ? 0 : item->fileSize();
}

// -1 until the volume has answered.
qint64 MyThumbView::freeSpaceOf(const QString &place)
{
    static QThreadPool *const pool = newDiskPool(8);
    const int patience = 20;
    if (std::exchange(freeSpacePlace, place) != place)
        freeSpace = -1;
    else if (std::exchange(freeSpaceIsNew, false))
        return freeSpace;
    const auto take = [=](qint64 bytes, bool late) {
        if (place != freeSpacePlace)
            return;
        freeSpace = bytes;
        freeSpaceIsNew = late;
        if (late)
            statusTimer.start();
    };
    askDiskAside(
        pool, this, patience, [place] { return platform::freeBytes(place); }, take);
    return freeSpace;
}

QString MyThumbView::summaryLine()
{
    const ItemData *first = files->itemAt(0);
    const int total = files->rowCount() - (first && first->isParentEntry());
    qint64 bytes = 0;
    if (selection->hasSelection()) {
        const QVector<int> rows = selectedItemRows();
        for (int row : rows)
            bytes += sizeOf(files->itemAt(row));
        return tr("%n object(s)", nullptr, total) + " / "
            + (bytes ? withSize(tr("%n object(s) selected [%3 %4]", nullptr, rows.size()), bytes)
                     : tr("%n object(s) selected", nullptr, rows.size())); // folders, whose size nobody knows
    }

    for (const ItemData *item : files->visibleItems())
        bytes += sizeOf(item);
    const QString line
        = bytes ? withSize(tr("%n object(s) [%2 %3]", nullptr, total), bytes) : tr("%n object(s)", nullptr, total);
    const QString place = files->mode() == ItemModel::ArchiveMode ? files->archiveFile() : pathname();
    const qint64 free = place.isEmpty() || place.startsWith(':') ? -1 : freeSpaceOf(place);
    return free < 0 ? line : line + ' ' + withSize(tr("[Free disk space: %1 %2]"), free);
}

// Says why the list is empty or not whole: a folder that can't be read would pass for an empty one.
static QString noticeText(const ItemModel *files)
{
    const int mode = files->mode();
    if (files->isUnreadable())
        return mode == ItemModel::ArchiveMode ? MyThumbView::tr("This archive is damaged or can't be read.")
                                              : MyThumbView::tr("This folder can't be read.");
    if (files->isEncrypted())
        return MyThumbView::tr("This archive is encrypted. Its files can't be opened here.");
    if (files->rowCount() > 0 || mode == ItemModel::NoMode)
        return {};
    const auto &all = files->allItems();
    const bool showsHidden = MyThumbSettings::instance()->view.showHiddenFiles;
    const bool hidesFiles = std::any_of(all.begin(), all.end(),
        [=](const ItemData *item) { return !item->isParentEntry() && (showsHidden || !item->info()->isHidden()); });
    if (hidesFiles)
        return MyThumbView::tr("No file matches the filter.");
    if (mode == ItemModel::CatalogMode && files->catalogRequest().album() < 0)
        return MyThumbView::tr("No file matches the filter.\n\nTo find photos in folders that you haven't\n"
                               "opened yet, select these folders and choose\n\"Update catalog from files\".");
    return files->pathname().isEmpty() ? QString() : MyThumbView::tr("There is nothing to show here.");
}

void MyThumbView::updateNotice()
{
    const QString text = noticeText(files);
    if (text.isEmpty()) {
        delete std::exchange(notice, nullptr);
        return;
    }
    if (!notice) {
        notice = new QLabel(this);
        notice->setMargin(fontMetrics().height() / 2);
        notice->setAlignment(Qt::AlignCenter);
        notice->setAttribute(Qt::WA_TransparentForMouseEvents);
    }
    const bool isFault = files->isUnreadable() || files->isEncrypted();
    notice->setAutoFillBackground(isFault);
    notice->setFrameShape(isFault ? QFrame::StyledPanel : QFrame::NoFrame);
    // Not every palette has a colour for hints.
    QPalette colors = palette();
    QColor hint = colors.color(QPalette::Text);
    hint.setAlpha(150);
    colors.setColor(QPalette::WindowText, isFault ? colors.color(QPalette::WindowText) : hint);
    notice->setPalette(colors);
    notice->setText(text);
    notice->setGeometry(QStyle::alignedRect(layoutDirection(), Qt::AlignCenter, notice->sizeHint(), rect()));
    notice->raise();
    notice->show();
}

void MyThumbView::resizeEvent(QResizeEvent *event)
{
    QStackedWidget::resizeEvent(event);
    updateNotice();
}

QStringList MyThumbView::statusLines(int row)
{
    QStringList lines{ summaryLine() };
    const ItemData *item = files->itemAt(row);
    if (!item)
        return lines;

    const MyThumbSettings *settings = MyThumbSettings::instance();
    const uint wanted = settings->statusBarFlags;
    if (wanted & NameLine) {
        const int room = ViewSettings::instance()->maxCharsFilename * fontMetrics().horizontalAdvance('X');
        lines += room > 0 ? fontMetrics().elidedText(item->fileName(), Qt::ElideMiddle, room) : item->fileName();
    }
    if (int width = 0, height = 0, bits = 0; item->imageSize(width, height, bits)) {
        if (wanted & DimensionsLine)
            lines += dimensionsText(width, height, bits);
        if (wanted & PrintSizeLine)
            lines += printSizeText(item->imageInfo().info, ViewSettings::instance()->printSizeUnit);
    }
    if (wanted & FileSizeLine)
        lines += formatFileSize(sizeOf(item));
    if ((wanted & DateLine) && !item->isDir())
        lines += statusDateText(*item, settings->statusBarDate);
    if (wanted & CommentLine)
        lines += firstLineEllipsis(item->comment());
    if (wanted & DescriptionLine)
        lines += firstLineEllipsis(item->description());
    return lines;
}
