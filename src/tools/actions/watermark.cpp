// The action that lays another picture over the picture.
#include "core/appsettings.h"
#include "image/drawings.h"
#include "image/pictureload.h"
#include "image/zovfrontend.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/positions.h"
#include "tools/actions/texts.h"
#include "views/fields/myfoldercomboedit.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>
#include <QGridLayout>
#include <QGroupBox>
#include <QRadioButton>

// Scripts store these numbers.
enum WatermarkSize { OwnSize, Tiled, Stretched, Proportional };

constexpr char historyKey[] = "Watermark/history";

// The file box is no field of RowPanel, so params() and setParams() carry "filename" themselves
// and leave the other keys to the base class.
class DlgConvertWatermark : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertWatermarkClass)

public:
    DlgConvertWatermark();
    ProcessParams params() const override;
    void setParams(const ProcessParams &params) override;

private:
    QGroupBox *createSizeGroup();

    MyFileComboEdit *file;
    // The history as last read from or written to the settings. It is mutable because params(),
    // which is const, updates it.
    mutable QStringList storedHistory;
};

DlgConvertWatermark::DlgConvertWatermark()
    : file(new MyFileComboEdit(this))
{
    auto *row = new QWidget(this);
    auto *column = new QVBoxLayout(row);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new QLabel(tr("Image filename"), row));
    column->addWidget(file);
    addWide(row);
    storedHistory = AppSettings::instance()->openSettings()->value(historyKey).toStringList();
    file->addHistory(storedHistory);
    connect(file, &MyFileComboEdit::filenameChanged, this, &DlgConvertPanel::settingsChanged);

    addWide(createSizeGroup());
    addCombo("position", tr("Anchor"), positionNames());
    addInteger("delta_x", tr("Offset") + " " + tr("X"), -9999, 9999, 0);
    addInteger("delta_y", tr("Offset") + " " + tr("Y"), -9999, 9999, 0);
    addInteger("opacity", tr("Opacity"), 0, 100, 100);
    addCheckBox("no_alpha", tr("Don't use alpha channel"));
}

QGroupBox *DlgConvertWatermark::createSizeGroup()
{
    auto *group = new QGroupBox(tr("Size"), this);
    auto *layout = new QGridLayout(group);
    layout->setColumnStretch(2, 1);
    auto *proportional = new QRadioButton(tr("Proportional"), group);
    auto *percent = new QSpinBox(group);
    percent->setRange(1, 100);
    percent->setSuffix("%");
    percent->setValue(50);
    auto *relativeTo = new QComboBox(group);
    // The order is that of sides in fitWatermark: the index of the entry is stored as perc_mode.
    relativeTo->addItems({ tr("Longest side"), tr("Smallest side"), tr("Width"), tr("Height") });
    auto *relativeLabel = new QLabel(tr("Relative to target image"), group);
    auto *own = new QRadioButton(tr("Fit"), group);
    auto *stretched = new QRadioButton(tr("Stretch"), group);
    auto *tiled = new QRadioButton(tr("Tile"), group);
    own->setChecked(true);
    layout->addWidget(proportional, 0, 0);
    layout->addWidget(percent, 0, 1, Qt::AlignLeft);
    layout->addWidget(relativeLabel, 1, 0);
    layout->addWidget(relativeTo, 1, 1);
    layout->addWidget(own, 2, 0);
    layout->addWidget(stretched, 3, 0);
    layout->addWidget(tiled, 4, 0);
    enableWith(proportional, { percent, relativeLabel, relativeTo });
    addField("perc", percent);
    // Pairs each button with its number explicitly, as the buttons stand in another order on the
    // panel than the values in WatermarkSize.
    addChoice("size", { { own, OwnSize }, { tiled, Tiled }, { stretched, Stretched }, { proportional, Proportional } });
    addField("perc_mode", relativeTo);
    return group;
}

// Reading the panel also saves the file history, but only when it differs from the stored one, so
// that repeated reads don't write the settings again.
ProcessParams DlgConvertWatermark::params() const
{
    const QStringList history = file->history();
    if (history != storedHistory)
        AppSettings::instance()->openSettings()->setValue(historyKey, storedHistory = history);
    ProcessParams params;
    params["filename"] = file->folder();
    params.params += RowPanel::params().params;
    return params;
}

void DlgConvertWatermark::setParams(const ProcessParams &params)
{
    file->setFolder(params.text("filename"));
    RowPanel::setParams(params);
}

// ---- The action ----

class ProcessConvertWatermark : public LibraryAction {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "Watermark"); }
    const char *iconName() const override { return "cmd_addWatermark.png"; }
    QWidget *createWidget() const override { return new DlgConvertWatermark; }
    QByteArray commandLine(const ProcessParams &params) const override;

protected:
    int run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const override;
};

// Returns 0 on success, like the library calls. The file is first drawn anew in the wanted size,
// and only if redrawInSize refuses are the loaded pixels scaled.
static int resizeWatermark(ZOV_BITMAP *watermark, const QSize &size, const ProcessParams &params)
{
    // A logo that was drawn for a letterhead would be blurred on a photo.
    if (redrawInSize(params.text("filename"), 0, size, watermark))
        return 0;
    return zovResize(watermark, nullptr, size.width(), size.height(), ZOV_RESIZE_LANCZOS);
}

// Own size and tiling leave the watermark as loaded. Otherwise the size is computed from the
// picture, so one set of parameters suits pictures of different sizes.
static int fitWatermark(ZOV_BITMAP *watermark, const ZOV_BITMAP *image, const ProcessParams &params)
{
    const int size = params.integer("size"), width = image->width, height = image->height;
    if (size == Stretched)
        return resizeWatermark(watermark, { width, height }, params);
    if (size != Proportional)
        return 0;
    const int sides[] = { std::max(width, height), std::min(width, height), width, height };
    const int side = params.integer("perc_mode");
    // The percentage of the chosen side gives the new width, and the height follows from the
    // watermark's proportions. For a picture of 4000 x 3000, 50 percent of the longest side is
    // 2000; a watermark of 400 x 100 then becomes 2000 x 500. An unknown perc_mode counts as the
    // longest side.
    const qint64 newWidth = qint64(params.integer("perc")) * sides[side >= 0 && side < 4 ? side : 0] / 100;
    const qint64 newHeight = newWidth * watermark->height / watermark->width;
    // A thin watermark on a small picture could round down to 0, so each side is at least 1.
    return resizeWatermark(
        watermark, { int(std::max<qint64>(1, newWidth)), int(std::clamp<qint64>(newHeight, 1, INT_MAX)) }, params);
}

// Prepares the watermark completely before anything is blended: if the file can't be loaded or
// resized, the status is returned and the picture has not been drawn on.
int ProcessConvertWatermark::run(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params) const
{
    ZovScopedBitmap watermark;
    if (int status = ZOV::loadDefault(params.text("filename"), &watermark, nullptr))
        return status;
    if (int status = fitWatermark(&watermark, image, params))
        return status;
    // Comes after the resizing, which may draw the file anew and with it the alpha channel.
    if (int status = params.flag("no_alpha") ? zovRemoveAlpha(&watermark, nullptr) : 0)
        return status;
    takeProfileOf(*image, &watermark);
    // Percent to the 0 to 255 scale of the blending: 50 gives 127, 100 gives 255.
    const int opacity = qBound(0, params.integer("opacity"), 100) * 255 / 100;
    const auto blendAt = [&](int x, int y) { return zovBlendBitmap(&watermark, nullptr, image, x, y, opacity, true); };
    if (params.integer("size") != Tiled) {
        const QPoint corner = anchoredAt(
            params.integer("position"), { image->width, image->height }, { watermark.width, watermark.height });
        return blendAt(corner.x() + params.integer("delta_x"), corner.y() + params.integer("delta_y"));
    }
    // Tiles start at the top left corner; position and offsets don't count here. A watermark 300
    // wide on a picture 1000 wide is placed at 0, 300, 600 and 900, where the last one reaches
    // past the edge.
    for (int y = 0; y < image->height; y += watermark.height) {
        for (int x = 0; x < image->width; x += watermark.width) {
            if (int status = blendAt(x, y))
                return status;
        }
    }
    return 0;
}

// The size is written only for Proportional, as its percentage.
QByteArray ProcessConvertWatermark::commandLine(const ProcessParams &params) const
{
    QString text = QString("-wmopacity %1 -wmflag %2 ")
                       .arg(params.integer("opacity"))
                       .arg(positionArgument(params.integer("position")));
    if (params.integer("size") == Proportional)
        text += QString("-wmsize %1 ").arg(params.integer("perc"));
    return (text + "-wmfile " + quotedArgument(QDir::toNativeSeparators(params.text("filename")))).toLatin1();
}

void addWatermark(ActionList &list)
{
    addAction(list, ProcessBase::Add, new ProcessConvertWatermark);
}
