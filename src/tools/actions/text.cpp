// The action that writes a text into the picture.
#include "image/blurimage.h"
#include "image/pictureload.h"
#include "image/textpath.h"
#include "libzov/core/zov.h"
#include "tools/actions/actionfamilies.h"
#include "tools/actions/fieldpanel.h"
#include "tools/actions/paintable.h"
#include "tools/actions/positions.h"
#include "tools/actions/texts.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/formbinder.h"

#include <QCoreApplication>
#include <QFontComboBox>
#include <QTabWidget>
#include <QTextEdit>

#include <cmath>

// ---- The panel ----

enum FontUnit { Points, OfHeight, OfWidth, OfShortestSide };

class TextPositionPage : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertTextClass)

public:
    TextPositionPage()
    {
        unit
            = addCombo("fontUnit", tr("Unit:"), { tr("points"), tr("% (Height)"), tr("% (Width)"), tr("% (Minimum)") });
        addCombo("position", tr("Position"), positionNames());
        addInteger("marginX", tr("X margin"), -9999, 9999, 0);
        addInteger("marginY", tr("Y margin"), -9999, 9999, 0);
        addIntegerSlider("angle", tr("Rotation"), 0, 360, 0);
    }

    QComboBox *unit;
};

class TextFontPage : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertTextClass)

public:
    TextFontPage()
    {
        font = new QFontComboBox(this);
        font->setEditable(false);
        // The default may be an alias, which would change when it is set again.
        font->setCurrentFont(QFont(QFontInfo(font->currentFont()).family()));
        font->setMinimumContentsLength(12);
        font->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        connect(font, &QFontComboBox::currentFontChanged, this, &DlgConvertPanel::settingsChanged);
        addRow(tr("Font"), font);
        size = addReal("fontSize", tr("Size"), 0, 9999, 32, 1);

        auto *styles = new QWidget(this);
        auto *row = new QHBoxLayout(styles);
        row->setContentsMargins(0, 0, 0, 0);
        for (const auto &[name, text] :
            { std::pair("isBold", "B"), { "isItalic", "I" }, { "isUnderline", "U" }, { "isStrike", "S" } }) {
            auto *button = new QToolButton(styles);
            button->setText(tr(text));
            button->setCheckable(true);
            row->addWidget(button);
            addField(name, button);
        }
        addRow(tr("Style"), styles);
        addCombo("align", tr("Alignment"),
            { QCoreApplication::translate("Convert", "Left"), QCoreApplication::translate("Convert", "Center"),
                QCoreApplication::translate("Convert", "Right") });
        addColor("textColor", tr("Color"), Qt::white);
        addInteger("textOpacity", tr("Opacity"), 0, 100, 100);
        addCheckBox("antiAlias", tr("Use anti-aliasing"), true);
    }

    ProcessParams params() const override
    {
        ProcessParams params = RowPanel::params();
        params["fontName"] = font->currentFont().family();
        return params;
    }

    void setParams(const ProcessParams &params) override
    {
        RowPanel::setParams(params);
        font->setCurrentFont(QFont(params.text("fontName")));
    }

    QDoubleSpinBox *size;

private:
    QFontComboBox *font;
};

class TextAspectPage : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertTextClass)

public:
    TextAspectPage()
    {
        addCheckBox("fillWidth", tr("Adjust to image's width"));
        addPart("Border", tr("Border"), true, 1);
        addPart("Fill", tr("Fill"), true, -1);
        addPart("Outline", tr("Outline"), false, 0);
    }

private:
    // Without a size when that is below 0.
    void addPart(const QString &name, const QString &title, bool hasOpacity, double size)
    {
        auto *box = new QCheckBox(title, this);
        auto *color = new MyColorButton(this);
        color->setCurrentColor(Qt::black);
        addRow(box, color);
        addField("use" + name, box);
        const QString prefix = name.toLower();
        addField(prefix + "Color", color);
        QWidgetList parts = { color };
        if (hasOpacity)
            parts << addInteger(prefix + "Opacity", tr("Opacity"), 0, 100, 100);
        if (size >= 0) {
            QDoubleSpinBox *spin = addReal(prefix + "Size", tr("Size"), 0, 100, size);
            spin->setDecimals(1);
            parts << spin;
        }
        enableWith(box, parts);
    }
};

class TextShadowPage : public RowPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertTextClass)

public:
    TextShadowPage()
    {
        QCheckBox *active = addCheckBox("useShadow", tr("Activated"));
        enableWith(active,
            { addColor("shadowColor", tr("Color"), Qt::black),
                addInteger("shadowOffsetX", tr("Offset X"), -100, 100, 3),
                addInteger("shadowOffsetY", tr("Offset Y"), -100, 100, 3),
                addInteger("shadowBlur", tr("Blur"), 0, 20, 0) });
    }
};

class DlgConvertText : public DlgConvertPanel {
    Q_DECLARE_TR_FUNCTIONS(DlgConvertTextClass)

public:
    DlgConvertText()
    {
        auto *column = new QVBoxLayout(this);
        auto *row = new QHBoxLayout;
        text = createTextField(this, row);
        column->addLayout(row);
        connect(text, &QTextEdit::textChanged, this, &DlgConvertPanel::settingsChanged);

        auto *position = new TextPositionPage;
        auto *font = new TextFontPage;
        auto *tabs = new QTabWidget(this);
        const std::pair<DlgConvertPanel *, QString> titles[] = { { position, tr("Position") }, { font, tr("Text") },
            { new TextAspectPage, tr("Aspect") }, { new TextShadowPage, tr("Shadow") } };
        for (const auto &[page, title] : titles) {
            tabs->addTab(page, title);
            pages.append(page);
            connect(page, &DlgConvertPanel::settingsChanged, this, &DlgConvertPanel::settingsChanged);
        }
        column->addWidget(tabs);

        connect(position->unit, qOverload<int>(&QComboBox::currentIndexChanged), font->size,
            [=](int unit) { font->size->setDecimals(unit == Points ? 0 : 2); });
        font->size->setDecimals(0);
    }

    ProcessParams params() const override
    {
        ProcessParams params;
        params["text"] = text->toPlainText();
        for (const DlgConvertPanel *page : pages)
            params.params += page->params().params;
        return params;
    }

    // A script may name only some of the many settings.
    void setParams(const ProcessParams &params) override
    {
        ProcessParams complete = this->params();
        for (const ProcessParam &param : params.params)
            complete[param.name] = param.value;
        text->setPlainText(complete.text("text"));
        for (DlgConvertPanel *page : qAsConst(pages))
            page->setParams(complete);
    }

private:
    QTextEdit *text;
    QList<DlgConvertPanel *> pages;
};

// ---- Drawing ----

// Numbers are in the unit of the font's size.
struct TextParams {
    explicit TextParams(const ProcessParams &params);

    QString text;
    int position = 0, marginX = 0, marginY = 0, angle = 0;
    QString fontName;
    double fontSize = 32;
    bool isBold = false, isItalic = false, isUnderline = false, isStrike = false;
    int align = 0, fontUnit = Points;
    bool antiAlias = true;
    QColor textColor = Qt::white;
    bool fillWidth = false;
    bool useBorder = false;
    QColor borderColor = Qt::black;
    double borderSize = 1;
    bool useFill = false;
    QColor fillColor = Qt::black;
    bool useOutline = false;
    QColor outlineColor = Qt::black;
    double outlineSize = 0;
    bool useShadow = false;
    QColor shadowColor = Qt::black;
    int shadowOffsetX = 3, shadowOffsetY = 3, shadowBlur = 0;
};

TextParams::TextParams(const ProcessParams &params)
{
    const auto read = [&](const char *name, auto &field) {
        if (params.contains(name))
            field = params.value(name).value<std::decay_t<decltype(field)>>();
    };
    const auto readColor = [&](const char *name, const char *opacityName, QColor &color) {
        params.lookupColor(&color, name);
        int opacity = 100;
        if (opacityName) {
            read(opacityName, opacity);
            color.setAlpha(qBound(0, opacity * 255 / 100, 255));
        }
    };
    read("text", text);
    read("position", position);
    read("marginX", marginX);
    read("marginY", marginY);
    read("angle", angle);
    read("fontName", fontName);
    read("fontSize", fontSize);
    read("isBold", isBold);
    read("isItalic", isItalic);
    read("isUnderline", isUnderline);
    read("isStrike", isStrike);
    read("align", align);
    read("fontUnit", fontUnit);
    read("antiAlias", antiAlias);
    readColor("textColor", "textOpacity", textColor);
    read("fillWidth", fillWidth);
    read("useBorder", useBorder);
    readColor("borderColor", "borderOpacity", borderColor);
    read("borderSize", borderSize);
    read("useFill", useFill);
    readColor("fillColor", "fillOpacity", fillColor);
    read("useOutline", useOutline);
    readColor("outlineColor", nullptr, outlineColor);
    read("outlineSize", outlineSize);
    read("useShadow", useShadow);
    readColor("shadowColor", nullptr, shadowColor);
    read("shadowOffsetX", shadowOffsetX);
    read("shadowOffsetY", shadowOffsetY);
    read("shadowBlur", shadowBlur);
}

class TextPainter {
public:
    TextPainter(QPainter &painter, const QSize &image, const TextParams &params, const QString &text);
    void draw();

private:
    int scaled(double value) const { return int(params.fontUnit == Points ? value : base * value / 100); }
    QPoint corner(int border) const;
    QSize framedShadow() const;
    void measure();
    QTransform rotation() const;
    void moveInside();
    void drawBox();
    void drawShadow();
    void drawOutlined(double width);

    QPainter &painter;
    const QSize image;
    const TextParams &params;
    QString text;
    int base; // that percentages refer to
    QFont font;
    QRect box;
    int border = 0;
    int flags;
};

TextPainter::TextPainter(QPainter &painter, const QSize &image, const TextParams &params, const QString &text)
    : painter(painter)
    , image(image)
    , params(params)
    , text(text)
    , base(params.fontUnit == OfHeight     ? image.height()
              : params.fontUnit == OfWidth ? image.width()
                                           : std::min(image.width(), image.height()))
    , font(params.fontName)
{
    if (params.fontUnit == Points)
        font.setPointSize(std::max(1, int(params.fontSize)));
    else
        font.setPixelSize(std::max(1, scaled(params.fontSize)));
    font.setBold(params.isBold);
    font.setItalic(params.isItalic);
    font.setUnderline(params.isUnderline);
    font.setStrikeOut(params.isStrike);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.setFont(font);
    static const int alignments[] = { Qt::AlignLeft, Qt::AlignCenter, Qt::AlignRight };
    flags = Qt::TextWordWrap | alignments[params.align == 1 || params.align == 2 ? params.align : 0];
}

// The text's rectangle, moved to its place.
void TextPainter::measure()
{
    box = painter.boundingRect(QRect(), Qt::AlignCenter, text).adjusted(-2, -2, 2, 2);
    if (image.width() < box.width()) {
        box = painter.boundingRect(QRect(QPoint(), image), Qt::TextWordWrap | Qt::AlignCenter, text);
        box.setWidth(image.width());
    }
    if (params.useBorder)
        border = scaled(params.borderSize);
    box.moveTo(corner(border));
}

QPoint TextPainter::corner(int border) const
{
    const int position = params.position >= 0 && params.position <= 8 ? params.position : 0;
    const auto place = [border](int third, int room, int shadow) {
        return third == 0 ? border : third == 1 ? room / 2 - border / 2 : room - 1 - border - shadow;
    };
    const QSize shadow = framedShadow();
    return QPoint(place(position % 3, image.width() - box.width(), shadow.width()) + scaled(params.marginX),
        place(position / 3, image.height() - box.height(), shadow.height()) + scaled(params.marginY));
}

// A border goes round the shadow, too. A fill alone may end at the picture's edge.
QSize TextPainter::framedShadow() const
{
    return border > 0 && params.useShadow ? QSize(std::abs(params.shadowOffsetX), std::abs(params.shadowOffsetY))
                                          : QSize(0, 0);
}

void TextPainter::drawBox()
{
    QRect area = box;
    if (params.fillWidth) {
        area.setLeft(0);
        area.setWidth(image.width());
        area.adjust(border, 0, -border - framedShadow().width(), 0);
    }
    if (params.useShadow)
        area.adjust(0, 0, std::abs(params.shadowOffsetX), std::abs(params.shadowOffsetY));
    const int around = (border + 1) / 2;
    painter.setBrush(params.useFill ? QBrush(params.fillColor) : QBrush(Qt::NoBrush));
    painter.setPen(
        border > 0 ? QPen(params.borderColor, border, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin) : QPen(Qt::NoPen));
    painter.drawRect(area.adjusted(-around, -around, around, around));
}

void TextPainter::drawShadow()
{
    const int blur = qBound(0, params.shadowBlur, 20);
    // The text stands in the middle, so that the blur has room on all sides.
    QImage shadow(box.size() + QSize(4 * blur, 4 * blur), QImage::Format_ARGB32);
    if (shadow.isNull())
        return;
    shadow.fill(Qt::transparent);
    QPainter shadowPainter(&shadow);
    shadowPainter.setFont(font);
    shadowPainter.setPen(params.shadowColor);
    shadowPainter.drawText(QRect(QPoint(2 * blur, 2 * blur), box.size()), flags, text);
    shadowPainter.end();
    const QPoint offset(scaled(params.shadowOffsetX) - 2 * blur, scaled(params.shadowOffsetY) - 2 * blur);
    painter.drawImage(box.topLeft() + offset, blurImage(shadow, shadow.rect(), blur));
}

void TextPainter::drawOutlined(double width)
{
    const QPainterPath letters = textPath(box, flags, text, font);
    painter.setPen(QPen(params.outlineColor, 1, Qt::SolidLine, Qt::SquareCap, Qt::BevelJoin));
    painter.setBrush(params.textColor);
    painter.drawPath(letters);

    QPainterPathStroker stroker;
    stroker.setWidth(width);
    // Black edges would leave nothing of a thin one.
    constexpr int thin = 4;
    painter.setPen(QPen(width > thin ? QColor(Qt::black) : params.outlineColor, 1));
    painter.setBrush(params.outlineColor);
    painter.drawPath(stroker.createStroke(letters).subtracted(letters));
}

QTransform TextPainter::rotation() const
{
    const QPoint center = box.topLeft() + QPoint(box.width() / 2, box.height() / 2);
    return QTransform().translate(center.x(), center.y()).rotate(params.angle).translate(-center.x(), -center.y());
}

// At an edge, a turned text would reach out of the picture.
void TextPainter::moveInside()
{
    const QSize shadow = framedShadow();
    const QRect turned
        = rotation().mapRect(box.adjusted(-border, -border, border + shadow.width(), border + shadow.height()));
    const auto shift = [](int start, int size, int room) {
        return size > room ? (room - size) / 2 - start : qBound(0, start, room - size) - start;
    };
    box.translate(shift(turned.x(), turned.width(), image.width()), shift(turned.y(), turned.height(), image.height()));
}

void TextPainter::draw()
{
    measure();
    if (params.angle > 0) {
        moveInside();
        painter.setTransform(rotation(), true);
    }
    if (params.useFill || params.useBorder)
        drawBox();
    if (params.useShadow)
        drawShadow();

    const double outline = params.fontUnit == Points ? params.outlineSize : base * params.outlineSize / 100;
    if (params.useOutline && outline > 0) {
        drawOutlined(outline);
        return;
    }
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing, params.antiAlias);
    if (!params.antiAlias) {
        font.setStyleStrategy(QFont::NoAntialias);
        painter.setFont(font);
    }
    painter.setPen(params.textColor);
    painter.drawText(box, flags, text);
}

// ---- The action ----

class ProcessConvertText : public ProcessBase {
public:
    const char *name() const override { return QT_TRANSLATE_NOOP("Convert", "Text"); }
    const char *iconName() const override { return "cmd_addText.png"; }
    QWidget *createWidget() const override { return new DlgConvertText; }

    bool apply(const QString &sourcePath, ZOV_BITMAP *image, const ProcessParams &params,
        const ConvertTarget &target) const override
    {
        TextParams text(params);
        if (text.text.isEmpty())
            return true;
        const QString expanded = textForPicture(text.text, sourcePath, image, target);
        if (expanded.isEmpty()) // a photo without a caption gets no empty box
            return true;
        if (makePaintable(image) != 0)
            return false;
        for (QColor *color :
            { &text.textColor, &text.borderColor, &text.fillColor, &text.outlineColor, &text.shadowColor })
            *color = inProfileOf(*image, *color);
        const QSize size(image->width, image->height);
        paintOn(image, [&](QPainter &painter) { TextPainter(painter, size, text, expanded).draw(); });
        return true;
    }

    QByteArray commandLine(const ProcessParams &params) const override
    {
        const TextParams text(params);
        const auto rgb = [](const QColor &color) {
            return QString("%1 %2 %3").arg(color.red()).arg(color.green()).arg(color.blue());
        };
        const QString fragment = "-text_font " + quotedArgument(text.fontName) + QString(" %1").arg(text.fontSize)
            + " -text_color " + rgb(text.textColor) + " -text_back " + rgb(text.fillColor) + " -text_flag "
            + positionArgument(text.position) + QString(" -text_pos %1 %2").arg(text.marginX).arg(text.marginY)
            + QString(" -text_rotation %1").arg(text.angle) + " -text " + quotedArgument(text.text);
        return fragment.toLatin1();
    }
};

void addText(ActionList &list)
{
    addAction(list, ProcessBase::Add, new ProcessConvertText);
}
