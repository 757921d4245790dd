#include "viewer/viewstatusbar.h"

#include "core/displaytext.h"
#include "core/mythumbsettings.h"
#include "core/pathparts.h"
#include "core/textcodecs.h"
#include "core/viewsettings.h"
#include "items/model/itemdata.h"
#include "items/model/itemlabels.h"
#include "viewer/abstractviewwindow.h"
#include "viewer/viewfilelist.h"
#include "views/filelist/mythumbview.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/myview.h"
#include "widgets/commands/mainmenu.h"

#include <QStatusBar>

// The bits of ViewSettings::statusBarFlags.
enum Field {
    FileName = 0x1,
    Dimensions = 0x2,
    PrintSize = 0x4,
    FileSize = 0x8,
    Date = 0x10,
    Comment = 0x20,
    Description = 0x40,
    Zoom = 0x80,
};

static const int pageLabel = 1;

static bool shows(Field field)
{
    return ViewSettings::instance()->statusBarFlags & field;
}

static QString pageText(const MyBitmapView *view)
{
    const int format = view->fileInfo().formatIndex();
    const QByteArray name = format < 0 ? nullptr : zovGetFormatName(format);
    const QString text = name == "gif" || name == "jif" || name == "png" ? ViewStatusBar::tr("Frame %1/%2")
        : name == "ico"                                                  ? ViewStatusBar::tr("Icon %1/%2")
                                                                         : ViewStatusBar::tr("Page %1/%2");
    const int pages = view->pageCount();
    return text.arg(view->currentPage() + 1, pages >= 10 && pages < 100 ? 2 : 1, 10, QChar('0')).arg(pages);
}

static QString dateText(ItemData &item)
{
    const int kind = ViewSettings::instance()->statusBarDate;
    if (kind == ExifTakenDate || kind == ExifModifiedDate)
        item.loadInfo();
    return statusDateText(item, kind);
}

static QString dimensionsText(const MyBitmapView *view)
{
    const ZOV_FILEINFO &file = view->fileInfo().info;
    QSize size = view->bitmap().size();
    if (view->isReduced()) {
        const QSize stored(file.width, file.height);
        size = (stored.width() < stored.height()) == (size.width() < size.height()) ? stored : stored.transposed();
    }
    const int depth = view->fileInfo().isValid() ? file.components * file.bitsPerComponent : view->bitmap().depth();
    return dimensionsText(size.width(), size.height(), depth);
}

ViewStatusBar::ViewStatusBar(AbstractViewWindow *window)
    : QObject(window)
    , window(window)
{
    QStatusBar *bar = window->statusBar();
    positionLabel = createLabel();
    if (ViewSettings::instance()->statusLeftInfo)
        bar->addWidget(positionLabel);
    else
        bar->addPermanentWidget(positionLabel);
    positionLabel->hide();
    bar->addPermanentWidget(createZoomBox());
    bar->setMinimumWidth(2);

    const MyBitmapView *view = window->bitmapView();
    connect(view, &MyBitmapView::selectionChanged, this, &ViewStatusBar::showSelection);
    connect(view, &MyBitmapView::selectionMoved, this, &ViewStatusBar::showSelection);
    connect(view, &MyBitmapView::cursorChanged, this,
        [this](const QPoint &pixel) { showPosition(QString("X:%1, Y:%2").arg(pixel.x()).arg(pixel.y())); });
    connect(view, &MyBitmapView::animationFrameChanged, this, &ViewStatusBar::update);
}

QLabel *ViewStatusBar::createLabel()
{
    auto *label = new QLabel(window->statusBar());
    label->setMinimumHeight(8);
    label->setMargin(1);
    label->setTextFormat(Qt::PlainText);
    return label;
}

QWidget *ViewStatusBar::createZoomBox()
{
    auto *box = new QWidget(window->statusBar());
    box->setFixedHeight(box->fontMetrics().height() + 6);
    const auto createButton = [this, box](const char *command) {
        auto *button = new QToolButton(box);
        button->setDefaultAction(window->commands()->action(command));
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        return button;
    };
    zoomSpin = new QSpinBox(box);
    zoomSpin->setRange(1, 1600);
    zoomSpin->setSuffix("%");
    zoomSpin->setKeyboardTracking(false);
    zoomSpin->setFocusPolicy(Qt::ClickFocus);
    // The next key is for the picture again.
    connect(zoomSpin, &QSpinBox::editingFinished, window, [this] {
        if (zoomSpin->hasFocus())
            window->bitmapView()->setFocus();
    });
    connect(zoomSpin, qOverload<int>(&QSpinBox::valueChanged), window->bitmapView(),
        qOverload<int>(&MyBitmapView::setZoomPerc));

    auto *layout = new QHBoxLayout(box);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(4);
    layout->addWidget(createButton("cmd_zoomOut"));
    layout->addWidget(zoomSpin);
    layout->addWidget(createButton("cmd_zoomIn"));
    return box;
}

bool ViewStatusBar::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonDblClick && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
        emit firstPageRequested();
    return false;
}

QString ViewStatusBar::fileNameText() const
{
    const QString name = fileNameOfPath(window->currentFilename());
    const int most = ViewSettings::instance()->maxCharsFilename;
    const QFontMetrics metrics = window->fontMetrics();
    return most < 1 ? name : metrics.elidedText(name, Qt::ElideMiddle, most * metrics.horizontalAdvance('X'));
}

QStringList ViewStatusBar::texts() const
{
    QStringList list;
    ItemData *item = window->currentItem();
    if (item)
        list << QString("%1/%2").arg(window->files()->currentIndex() + 1).arg(window->files()->fileCount());

    // During a load the view may still hold the picture before.
    const MyBitmapView *view = window->bitmapView();
    if (view->hasImage() && (!window->view()->isLoading() || view->fileName() == window->view()->fileName()))
        return list + imageTexts();

    list << fileNameText();
    if (item && shows(FileSize))
        list << formatFileSize(item->fileSize());
    if (item && shows(Date))
        list << dateText(*item);
    if (item && !item->isDir() && window->view()->fileName().isEmpty())
        list << ViewFileList::tr("File can't be loaded!");
    return list;
}

QStringList ViewStatusBar::imageTexts() const
{
    const MyBitmapView *view = window->bitmapView();
    const ZOV_FILEINFO &file = view->fileInfo().info;
    if (file.imageCount == 0)
        return { fileNameText(), dimensionsText(view) };

    QStringList list;
    ItemData *item = window->currentItem();
    if (file.imageCount > 1)
        list << pageText(view);
    if (shows(FileName))
        list << fileNameText();
    if (item && shows(Date))
        list << dateText(*item);
    if (shows(FileSize))
        list << formatFileSize(file.fileSize);
    if (shows(Dimensions))
        list << dimensionsText(view);
    if (shows(PrintSize))
        list << printSizeText(file, ViewSettings::instance()->printSizeUnit);
    if (shows(Zoom))
        list << QString("%1%").arg(window->view()->zoomPercent());
    if (shows(Comment))
        list << firstLineEllipsis(
            decodeWithCodec(view->bitmap().comment(), MyThumbSettings::instance()->commentCodec).trimmed());
    if (item && shows(Description))
        list << firstLineEllipsis(item->description().trimmed());
    return list;
}

void ViewStatusBar::update()
{
    const QStringList list = texts();
    while (labels.size() < list.size()) {
        labels.append(createLabel());
        window->statusBar()->insertWidget(labels.size() - 1, labels.last());
        if (labels.size() == pageLabel + 1)
            labels.last()->installEventFilter(this);
    }
    for (int i = 0; i < labels.size(); ++i) {
        labels[i]->setText(list.value(i));
        labels[i]->setVisible(!list.value(i).isEmpty());
    }

    if (!window->view()->hasImage() && !window->view()->isLoading())
        showPosition(QString());
    const QSignalBlocker blocker(zoomSpin);
    zoomSpin->setEnabled(window->view()->hasImage());
    if (zoomSpin->value() != window->view()->zoomPercent())
        zoomSpin->setValue(window->view()->zoomPercent());
}

void ViewStatusBar::showSelection(int x, int y)
{
    const QRect area = window->bitmapView()->selectionRect();
    showPosition(!area.isValid() ? QString()
                                 : QString::asprintf("X:%d, Y:%d - %dx%d, %.2f (%d %d)", x, y, area.width(),
                                     area.height(), double(area.width()) / area.height(), area.left(), area.top()));
}

void ViewStatusBar::showPosition(const QString &text)
{
    positionLabel->setText(text);
    positionLabel->setVisible(!text.isEmpty());
}

#include "moc_viewstatusbar.cpp"
