// The action that puts a text into the picture as a QR code.
#include "core/icons.h"
#include "libzov/core/zov.h"
#include "metadata/xmp/xmppackets.h"
#include "platform/components.h"
#include "platform/module.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/paintable.h"
#include "tools/actions/positions.h"
#include "tools/actions/texts.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QTextEdit>

#include <qrcodegen/qrcodegen.h>

// As maps want a position. The two placeholders alone tell no half of the world.
static const char positionMark[] = "{EXIF:Latitude(f)},{EXIF:Longitude(f)}";

static QString withPosition(QString text, const ZOV_METADATA_BLOCK *photo)
{
    double latitude = 0, longitude = 0;
    if (!text.contains(positionMark))
        return text;
    if (readPosition(photo, latitude, longitude))
        return text.replace(positionMark, QString::number(latitude, 'f', 5) + ',' + QString::number(longitude, 'f', 5));
    // An address without its position leads nowhere. The text before it may end without a blank.
    static const QRegularExpression address(
        "(https?://\\S*|geo:)?" + QRegularExpression::escape(positionMark) + "\\S*");
    return text.remove(address).trimmed();
}

class DlgConvertQRcode : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertQRcode)

public:
    DlgConvertQRcode()
    {
        auto *line = new QWidget(this);
        auto *row = new QHBoxLayout(line);
        row->setContentsMargins(0, 0, 0, 0);
        text = createTextField(line, row);
        auto *place = new QToolButton(line);
        place->setIcon(namedIcon("cmd_position.png"));
        row->addWidget(place, 0, Qt::AlignTop);
        addWide(line);
        connect(text, &QTextEdit::textChanged, this, &DlgConvertPanel::settingsChanged);
        connect(place, &QToolButton::clicked, text, [this] {
            text->setPlainText(text->toPlainText() + "https://www.google.com/maps/search/?api=1&query=" + positionMark);
        });

        addCombo("position", tr("Position"), positionNames());
        addInteger("marginX", tr("X margin"), -9999, 9999, 0);
        addInteger("marginY", tr("Y margin"), -9999, 9999, 0);
        addInteger("scale", tr("Scale"), 1, 99, 1);
        addInteger("border", tr("Border"), 0, 999, 0);
    }

    ProcessParams params() const override
    {
        ProcessParams params;
        params["text"] = text->toPlainText();
        params.params += RowPanel::params().params;
        return params;
    }

    void setParams(const ProcessParams &params) override
    {
        text->setPlainText(params.text("text"));
        RowPanel::setParams(params);
    }

private:
    QTextEdit *text;
};

// ---- The code ----

namespace {

struct Encoder {
    Encoder()
    {
        usable = module.open(platform::findLibrary(QCoreApplication::applicationDirPath(), "qrcodegen"))
            && module.resolve(encode, "qrcodegen_encodeText") && module.resolve(sizeOf, "qrcodegen_getSize")
            && module.resolve(isDark, "qrcodegen_getModule");
    }

    platform::Module module;
    bool usable;
    decltype(&qrcodegen_encodeText) encode;
    decltype(&qrcodegen_getSize) sizeOf;
    decltype(&qrcodegen_getModule) isDark;
};

const Encoder &encoder()
{
    static const Encoder instance;
    return instance;
}

} // namespace

// One pixel for each module. Null when the text is too long.
static QImage qrCode(const QString &text)
{
    std::vector<uint8_t> code(qrcodegen_BUFFER_LEN_MAX), scratch(qrcodegen_BUFFER_LEN_MAX);
    if (!encoder().usable
        || !encoder().encode(text.toUtf8().constData(), scratch.data(), code.data(), qrcodegen_Ecc_MEDIUM,
            qrcodegen_VERSION_MIN, qrcodegen_VERSION_MAX, qrcodegen_Mask_AUTO, true))
        return QImage();
    const int size = encoder().sizeOf(code.data());
    QImage image(size, size, QImage::Format_RGB32);
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x)
            image.setPixel(x, y, encoder().isDark(code.data(), x, y) ? 0xFF000000 : 0xFFFFFFFF);
    }
    return image;
}

class ProcessConvertQRcode : public ProcessBase {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "QR Code"); }
    QWidget *createWidget() const override { return new DlgConvertQRcode; }

    bool apply(const QString &sourcePath, ZOV_BITMAP *image, const ProcessParams &params,
        const ConvertTarget &target) const override
    {
        const QString text
            = textForPicture(withPosition(params.text("text"), image->metadata), sourcePath, image, target);
        if (text.isEmpty())
            return true;
        const QImage code = qrCode(text);
        const int scale = params.integer("scale"), border = params.integer("border");
        if (code.isNull() || scale < 1 || makePaintable(image) != 0)
            return false;

        const int side = code.width() * scale + 2 * border;
        const QPoint corner = anchoredAt(params.integer("position"), QSize(image->width, image->height), { side, side })
            + QPoint(params.integer("marginX"), params.integer("marginY"));
        const QRect area(corner, QSize(side, side));
        paintOn(image, [&](QPainter &painter) {
            painter.fillRect(area, Qt::white);
            painter.drawImage(area.adjusted(border, border, -border, -border), code);
        });
        return true;
    }
};

void addQrCode(ActionList &list)
{
    addAction(list, ProcessBase::Add, new ProcessConvertQRcode);
}
