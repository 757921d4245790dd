// The action that turns a picture by an angle, or upright.
#include "image/zovfrontend.h"
#include "libzov/core/zov.h"
#include "libzov/ops/zovops.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/corners.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/libraryaction.h"
#include "tools/actions/paintable.h"
#include "views/edit/bitmapprocesses.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/fields/decimalspinbox.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>
#include <QRadioButton>
#include <QSlider>
#include <QTransform>
#include <QtMath>

class DlgConvertRotate : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertRotateClass)

public:
    DlgConvertRotate()
    {
        auto *byAngle = new QRadioButton(tr("Angle"), this);
        auto *byExif = new QRadioButton(tr("EXIF Orientation"), this);
        byAngle->setChecked(true);

        auto *angle = new DecimalSpinBox(this);
        angle->setRange(-180, 180);
        angle->setSingleStep(0.1);
        auto *anglesButton = new QToolButton(this);
        anglesButton->setArrowType(Qt::DownArrow);
        anglesButton->setPopupMode(QToolButton::InstantPopup);
        anglesButton->setMenu(createMenu(angle));
        auto *controls = new QWidget(this);
        auto *row = new QHBoxLayout(controls);
        row->setContentsMargins(0, 0, 0, 0);
        row->addWidget(angle);
        row->addWidget(anglesButton);
        addRow(byAngle, controls);

        auto *slider = new QSlider(Qt::Horizontal, this);
        slider->setRange(-180, 180);
        slider->setTickPosition(QSlider::TicksAbove);
        slider->setTickInterval(10);
        addSliderEnds("-180°", "180°");
        grid->addWidget(slider, grid->rowCount(), SliderColumn);
        connect(slider, &QSlider::valueChanged, angle, [=](int value) { angle->setValue(value); });
        // The slider knows whole degrees only, and must not take the fraction from the box.
        connect(angle, qOverload<double>(&QDoubleSpinBox::valueChanged), slider, [=](double value) {
            const QSignalBlocker blocker(slider);
            slider->setValue(int(value));
        });
        addWide(byExif);

        addEither("byexif", byExif, byAngle);
        addField("angle", angle);
        QCheckBox *smooth = addCheckBox("smooth", tr("Smooth"));
        QCheckBox *crop = addCheckBox("crop", tr("Auto crop"));
        MyColorButton *color = addColor("color", tr("Background color"), Qt::white, true);
        addCombo("orient", QString(), { tr("All"), tr("Only portrait"), tr("Only landscape") });
        enableWith(byAngle, { controls, slider, smooth, crop, color });
    }

private:
    QMenu *createMenu(QDoubleSpinBox *angle)
    {
        const std::pair<QString, int> angles[] = {
            { QCoreApplication::translate("DlgConvertRotate", "180° left"), -180 },
            { QCoreApplication::translate("DlgConvertRotate", "90° left"), -90 },
            { "0°", 0 },
            { QCoreApplication::translate("DlgConvertRotate", "90° right"), 90 },
            { QCoreApplication::translate("DlgConvertRotate", "180° right"), 180 },
        };
        auto *menu = new QMenu(this);
        for (const auto &[text, degrees] : angles)
            menu->addAction(text, angle, [=, degrees = degrees] { angle->setValue(degrees); });
        return menu;
    }
};

// The largest part of the picture's own shape that holds no background after the turn.
static QSize sizeWithoutCorners(const QSize &image, double degrees)
{
    double angle = std::abs(degrees);
    const bool exchanged = angle >= 90;
    angle = qDegreesToRadians(exchanged ? angle - 90 : angle);
    const double longer = std::max(image.width(), image.height()), shorter = std::min(image.width(), image.height());
    const double shape = shorter / longer;
    const int newLonger = int(shorter / std::cos(angle) / (shape + std::tan(angle)));
    const int newShorter = int(newLonger * shape);
    const bool landscape = (image.width() >= image.height()) != exchanged;
    return landscape ? QSize(newLonger, newShorter) : QSize(newShorter, newLonger);
}

void cutCorners(ZOV_BITMAP *turned, const QSize &before, double degrees)
{
    // Turns by right angles leave none.
    if (std::fmod(degrees, 90) == 0)
        return;
    const QSize size = sizeWithoutCorners(before, degrees);
    const ZOV_RECT middle
        = { (turned->width - size.width()) / 2, (turned->height - size.height()) / 2, size.width(), size.height() };
    zovCrop(turned, nullptr, &middle);
}

void turnRegions(ZOV_BITMAP *turned, const QSize &before, double degrees)
{
    QTransform turn;
    turn.translate(turned->width / 2.0, turned->height / 2.0);
    turn.rotate(degrees);
    turn.translate(before.width() / -2.0, before.height() / -2.0);
    // A face is still upright enough for a frame of its size.
    const bool liesDown = qAbs(turn.m12()) > qAbs(turn.m11());
    moveRegions(turned, before, [&](const QRectF &region) {
        QRectF moved(QPointF(), liesDown ? region.size().transposed() : region.size());
        moved.moveCenter(turn.map(region.center()));
        return moved;
    });
}

static int rotate(ZOV_BITMAP *image, const ZOV_RECT *, const ProcessParams &params)
{
    enum { All, OnlyPortrait, OnlyLandscape };
    const QSize before(image->width, image->height);
    const int which = params.integer("orient");
    if ((which == OnlyPortrait && before.width() > before.height())
        || (which == OnlyLandscape && before.height() > before.width()))
        return 0;

    if (params.flag("byexif")) {
        const int orientation = ZOV::orientationTag(image->metadata);
        if (orientation < 2 || orientation > 8)
            return 0;
        if (!ZOV::turnUpright(image, orientation))
            return ZOV_TYPE_NOT_SUPPORTED;
        ZOV::setOrientationTag(image->metadata, 1);
        ZOV::turnRegions(&image->metadata, { image->width, image->height }, orientation);
        return 0;
    }

    uchar color[4];
    paintColor(image, params, "color", color);
    const double angle = params.real("angle");
    if (int status = params.flag("smooth") ? zovRotateAngle(image, nullptr, angle, color)
                                           : zovRotate(image, nullptr, int(angle), color))
        return status;
    if (params.flag("crop"))
        cutCorners(image, before, angle);
    turnRegions(image, before, angle);
    return 0;
}

static const TableAction::Row rows[] = {
    { ProcessBase::Transform, QT_TRANSLATE_NOOP("Convert", "Rotate"), "cmd_rotate.png", newPanel<DlgConvertRotate>,
        rotate,
        [](const ProcessParams &params) {
            if (params.flag("byexif"))
                return QString("-jpegtrans exif");
            return (params.flag("smooth") ? "-rotate_flag smooth " : "")
                + QString("-rotate %1").arg(params.real("angle"));
        },
        true },
};

void addRotate(ActionList &list)
{
    addTableActions(list, rows);
}
