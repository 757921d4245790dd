// The action that lets a picture fade where a grey mask is dark.
#include "core/programfile.h"
#include "image/zovfrontend.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/paintable.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/filedialogs.h"
#include "widgets/themedmenu.h"

#include <QCoreApplication>
#include <QListWidget>
#include <QRadioButton>
#include <QWidgetAction>

static QString maskFolder()
{
    return QCoreApplication::applicationDirPath() + "/AddOn/Masks";
}

static QStringList masksOfTheProgram()
{
    QStringList paths;
    // Sorted by name without regard to case, as the first entry becomes the mask of a new panel.
    // If the folder is absent, the list is empty.
    for (const QString &name : QDir(maskFolder()).entryList(QDir::Files, QDir::Name | QDir::IgnoreCase))
        paths.append(maskFolder() + '/' + name);
    return paths;
}

// The masks that come with the program, as the only entry of a menu.
class MaskAction : public QWidgetAction {
public:
    using QWidgetAction::QWidgetAction;

    QString selectedFile() const
    {
        // The list is null until Qt has asked for the widget, and again after that widget is
        // deleted. Both cases answer an empty path, as does a list without a selection.
        const QList<QListWidgetItem *> chosen = list ? list->selectedItems() : QList<QListWidgetItem *>();
        return chosen.isEmpty() ? QString() : chosen.first()->data(Qt::UserRole).toString();
    }

protected:
    QWidget *createWidget(QWidget *parent) override
    {
        list = new QListWidget(parent);
        list->setViewMode(QListView::IconMode);
        list->setDragDropMode(QAbstractItemView::NoDragDrop);
        list->setMovement(QListView::Static);
        list->setIconSize(QSize(48, 48));
        list->setGridSize(QSize(56, 56));
        for (const QString &path : masksOfTheProgram()) {
            const QImage mask(path);
            // A file that Qt can't read as a picture gets no item, though masksOfTheProgram still
            // names it.
            if (mask.isNull())
                continue;
            // At most 96 by 96 pixels for an icon of 48, which leaves enough detail for screens
            // with two pixels per point.
            const QImage icon = mask.scaled(list->iconSize() * 2, Qt::KeepAspectRatio, Qt::SmoothTransformation);
            auto *item = new QListWidgetItem(QIcon(QPixmap::fromImage(icon)), QString(), list);
            item->setData(Qt::UserRole, path);
            item->setToolTip(QFileInfo(path).completeBaseName());
        }
        // The click has already selected the item when this runs, so whoever handles the triggered
        // action can ask selectedFile for it.
        connect(list, &QListWidget::itemClicked, this, &QAction::trigger);
        return list;
    }

private:
    // Qt may delete the widget together with its container, and the guarded pointer then turns
    // null.
    QPointer<QListWidget> list;
};

class DlgConvertMask : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertMaskClass)

public:
    DlgConvertMask();
    void setParams(const ProcessParams &params) override
    {
        RowPanel::setParams(params);
        // The base class has put the stored text into the field. This replaces it with the path
        // that programFile gives and brings the preview up to date.
        useFile(programFile(params.text("filename")));
    }

private:
    void chooseFile();
    void useFile(const QString &path);
    void updatePreview();

    QLineEdit *file;
    QLabel *preview;
};

DlgConvertMask::DlgConvertMask()
    : file(new QLineEdit(this))
    , preview(new QLabel(this))
{
    auto *line = new QWidget(this);
    auto *row = new QHBoxLayout(line);
    row->setContentsMargins(0, 0, 0, 0);
    auto *browse = new QToolButton(line);
    browse->setText("...");
    auto *picker = new QToolButton(line);
    picker->setArrowType(Qt::RightArrow);
    picker->setPopupMode(QToolButton::InstantPopup);
    auto *menu = new ThemedMenu(this);
    auto *masks = new MaskAction(menu);
    menu->addAction(masks);
    picker->setMenu(menu);
    row->addWidget(new QLabel(tr("Mask"), line));
    row->addWidget(file);
    row->addWidget(browse);
    row->addWidget(picker);
    addWide(line);
    // The line edit is registered under the name that applyMask reads, so its text is the stored
    // setting and useFile needs to keep no path besides it.
    addField("filename", file);
    connect(browse, &QToolButton::clicked, this, &DlgConvertMask::chooseFile);
    connect(masks, &QAction::triggered, this, [=] {
        // A click into a widget inside a menu doesn't close the menu, so it is done here.
        menu->hide();
        useFile(masks->selectedFile());
    });

    preview->setFixedHeight(128);
    preview->setFrameShape(QFrame::StyledPanel);
    preview->setAlignment(Qt::AlignCenter);
    // The picture follows the panel, not the other way round.
    preview->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    addWide(preview);
    addColor("color", tr("Color"), Qt::black);
    addInteger("opacity", tr("Opacity"), 0, 100, 100);
    addCheckBox("blur", tr("Blur"));
    auto *stretch = new QRadioButton(tr("Stretch"), this);
    auto *tile = new QRadioButton(tr("Tile"), this);
    stretch->setChecked(true);
    addRow(stretch, tile);
    // Both buttons share one stored flag: true for stretching, false for tiling.
    addEither("stretch", stretch, tile);
    addCheckBox("usealpha", tr("Use mask as alpha"));
    if (const QStringList masks = masksOfTheProgram(); !masks.isEmpty())
        useFile(masks.first());
}

void DlgConvertMask::chooseFile()
{
    // The file dialog runs an event loop of its own, in which this panel can be deleted. The
    // guarded pointer must therefore be tested before any member is touched again.
    const QPointer<DlgConvertMask> alive = this;
    const QString chosen = openImageFilter(this, file->text().isEmpty() ? maskFolder() : file->text());
    if (alive && !chosen.isEmpty())
        useFile(chosen);
}

void DlgConvertMask::useFile(const QString &path)
{
    file->setText(path);
    updatePreview();
}

void DlgConvertMask::updatePreview()
{
    if (file->text().isEmpty()) {
        preview->clear();
        return;
    }
    // The label may still be narrow before its first layout, hence at least 128 for the width. The
    // height of 120 leaves room for the frame within the fixed 128.
    const QImage image
        = ZOV::thumbnailImage(file->text(), std::max(128, preview->width()), 120, ThumbLoadParams(), nullptr);
    if (!image.isNull())
        preview->setPixmap(QPixmap::fromImage(image));
}

static int applyMask(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    uchar color[4];
    // The colour is converted to the profile of this picture, so the bytes can differ from picture
    // to picture with the same settings.
    paintColor(image, params, "color", color);
    ZovScopedBitmap mask;
    // The mask is loaded before the picture is touched, so a mask that can't be read leaves the
    // picture as it was.
    if (int status = ZOV::loadDefault(programFile(params.text("filename")), &mask, nullptr))
        return status;
    return zovApplyMask(image, nullptr, &mask, params.integer("opacity"), color, params.flag("stretch"),
        params.flag("blur"), params.flag("usealpha"));
}

static const TableAction::Row rows[] = {
    { ProcessBase::Stylize, QT_TRANSLATE_NOOP("Convert", "Add mask"), nullptr, newPanel<DlgConvertMask>, applyMask,
        nullptr },
};

void addMask(ActionList &list)
{
    addTableActions(list, rows);
}
