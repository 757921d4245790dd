#include "tools/metadata/photostepper.h"

#include "image/bitmap.h"
#include "image/zovfrontend.h"
#include "items/model/itemdata.h"
#include "items/thumbnails/thumbnailmaker.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QToolButton>

PhotoStepper::PhotoStepper(QWidget *parent)
    : QWidget(parent)
    , preview(new MyBitmapWidget(this))
    , pathEdit(new QLineEdit(this))
{
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(preview, 1);
    auto *row = new QHBoxLayout;
    row->setSpacing(0);
    column->addLayout(row);
    row->addWidget(pathEdit);

    preview->setMinimumSize(128, 128);
    preview->setFocusPolicy(Qt::NoFocus);
    preview->setView(new MyBitmapView);
    preview->view()->setFocusPolicy(Qt::ClickFocus);
    preview->view()->setFit(MyBitmapView::FitLarger);
    preview->view()->setZoomFilters(0, -1);
    preview->view()->setBackgroundColor(palette().color(QPalette::Window));
    pathEdit->setReadOnly(true);
    pathEdit->setObjectName("leFilename");

    first = addButton("tool_first.png", "tbFirst", tr("First file"), {}, -INT_MAX);
    previous = addButton("tool_prev.png", "tbPrevious", tr("Previous file"), Qt::CTRL | Qt::Key_Left, -1);
    next = addButton("tool_next.png", "tbNext", tr("Next file"), Qt::CTRL | Qt::Key_Right, 1);
    last = addButton("tool_last.png", "tbLast", tr("Last file"), {}, INT_MAX);
    setWithEnds(false);
    for (QToolButton *button : { first, previous, next, last }) {
        row->addWidget(button);
        button->setEnabled(false);
    }
    qApp->installEventFilter(this);
}

QToolButton *PhotoStepper::addButton(
    const char *icon, const char *name, const QString &toolTip, const QKeySequence &keys, int step)
{
    auto *button = new QToolButton(this);
    button->setObjectName(name);
    button->setToolTip(toolTip);
    button->setIcon(QIcon(QStringLiteral(":/lumora/Resources/") + icon));
    button->setMinimumSize(28, 28);
    button->setShortcut(keys);
    connect(button, &QToolButton::clicked, this,
        [=] { stepTo(int(std::clamp<qint64>(qint64(current) + step, 0, selection.count() - 1))); });
    return button;
}

// Who captions a series stays at the keyboard. The text fields take Ctrl with an arrow key to go from word to word, so
// it is left to the buttons where there is no further word.
bool PhotoStepper::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::ShortcutOverride || !watched->isWidgetType()
        || static_cast<QWidget *>(watched)->window() != window())
        return false;
    const auto *key = static_cast<QKeyEvent *>(event);
    const bool forward = key->key() == Qt::Key_Right;
    if (key->modifiers() != Qt::ControlModifier || (!forward && key->key() != Qt::Key_Left))
        return false;
    int cursor = -1, end = -1;
    const auto *combo = qobject_cast<QComboBox *>(watched); // it has the focus, not its line
    if (const auto *line = combo ? combo->lineEdit() : qobject_cast<QLineEdit *>(watched)) {
        cursor = line->cursorPosition();
        end = line->text().size();
    } else if (const auto *text = qobject_cast<QPlainTextEdit *>(watched)) {
        cursor = text->textCursor().position();
        end = text->document()->characterCount() - 1;
    }
    if (cursor < 0 || cursor != (forward ? end : 0))
        return false;
    event->ignore();
    return true;
}

void PhotoStepper::setWithEnds(bool withEnds)
{
    first->setVisible(withEnds);
    last->setVisible(withEnds);
}

void PhotoStepper::setFiles(const ItemSelection &files)
{
    selection = files;
    const auto photo = std::find_if(files.begin(), files.end(), [](const ItemSelection::Item &file) {
        const ItemData *item = file.itemData();
        return item && !item->isDir();
    });
    current = photo == files.end() ? 0 : int(photo - files.begin());
    QMetaObject::invokeMethod(
        this, [this] { showCurrent(); }, Qt::QueuedConnection);
}

void PhotoStepper::setImage(const Bitmap &image)
{
    pathEdit->hide();
    for (QToolButton *button : { first, previous, next, last })
        button->hide();
    preview->view()->setBitmap(QString(), image, ZovFileInfo());
    QMetaObject::invokeMethod(this, &PhotoStepper::currentChanged, Qt::QueuedConnection);
}

ItemSelection PhotoStepper::currentFile() const
{
    ItemSelection file;
    file.setModel(selection.model());
    file.append(selection.at(current));
    return file;
}

QString PhotoStepper::currentPath() const
{
    return selection.isEmpty() ? QString() : selection.filePath(current);
}

void PhotoStepper::stepTo(int position)
{
    const QPointer<PhotoStepper> alive = this;
    if (!mayLeave() || !alive)
        return;
    current = position;
    showCurrent();
}

void PhotoStepper::showCurrent()
{
    const QString path = currentPath();
    preview->view()->clear();
    if (quickPreview) {
        const ThumbLoadParams params = makePreviewLoadParams();
        const QImage small = ZOV::thumbnailImage(path, preview->width(), preview->height(), params, nullptr);
        preview->view()->setBitmap(path, Bitmap::fromImage(small), ZovFileInfo());
    } else {
        preview->view()->loadPage(path, 0);
    }
    pathEdit->setText(path);
    for (QToolButton *button : { first, previous })
        button->setEnabled(current > 0);
    for (QToolButton *button : { next, last })
        button->setEnabled(current < selection.count() - 1);
    emit currentChanged();
}

#include "moc_photostepper.cpp"
