#include "image/strangepictures.h"

#include "libzov/formats/common/inflate.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QPainter>
#include <QRegularExpression>
#include <QSvgRenderer>
#include <QXmlStreamReader>

static const qint64 largestDrawing = 128 << 20;
static const qint64 mostPixels = 100'000'000;
// Qt calls itself for each.
static const int mostLevels = 256;

QImage plainPicture(const QByteArray &data)
{
    QBuffer buffer;
    buffer.setData(data);
    QImageReader reader(&buffer);
    static const QByteArrayList formats{ "png", "jpeg", "gif", "webp" };
    const QSize size = reader.size();
    return formats.contains(reader.format()) && qint64(size.width()) * size.height() <= mostPixels ? reader.read()
                                                                                                   : QImage();
}

QImage pictureInLink(const QString &link)
{
    const QString mark = "base64,";
    const int start = link.lastIndexOf(mark);
    if (!link.startsWith("data:") || start < 0)
        return {};
    return plainPicture(QByteArray::fromBase64(link.mid(start + mark.size()).toLatin1()));
}

// The text of style sheets stays, since only an instruction before the drawing fetches one from elsewhere. Entities are
// resolved on the way, so that no link can hide in them.
static QByteArray withOwnLinks(const QByteArray &drawing)
{
    QXmlStreamReader in(drawing);
    in.setNamespaceProcessing(false);
    QByteArray result;
    QXmlStreamWriter out(&result);
    for (int levels = 0; !in.atEnd();) {
        in.readNext();
        if (in.isStartElement()) {
            if (++levels > mostLevels)
                return {};
            out.writeStartElement(in.qualifiedName().toString());
            for (const QXmlStreamAttribute &attribute : in.attributes()) {
                const QString name = attribute.qualifiedName().toString(), value = attribute.value().toString();
                if (!name.endsWith("href") || value.startsWith('#') || !pictureInLink(value).isNull())
                    out.writeAttribute(name, value);
            }
        } else if (in.isEndElement()) {
            --levels;
            out.writeEndElement();
        } else if (in.isCharacters()) {
            out.writeCharacters(in.text().toString());
        }
    }
    return in.hasError() ? QByteArray() : result;
}

QByteArray readSvg(const QString &path)
{
    QFile file(path);
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return {};
    QByteArray drawing = file.read(largestDrawing + 1);
    if (drawing.startsWith("\x1F\x8B")) {
        std::vector<uint8_t> text;
        if (zovInflate(drawing.constData(), size_t(drawing.size()), largestDrawing, &text) != ZOV_OK)
            return {};
        drawing = QByteArray(reinterpret_cast<const char *>(text.data()), int(text.size()));
    }
    return drawing.size() > largestDrawing ? QByteArray() : withOwnLinks(drawing);
}

QImage drawSvg(const QString &path, QSize size, const QBrush &ground)
{
    return drawReadSvg(readSvg(path), size, ground);
}

QImage drawReadSvg(const QByteArray &drawing, QSize size, const QBrush &ground)
{
    // The size is the file's claim, and a painter addresses no more than this.
    const int longestSide = 32767;
    QSvgRenderer renderer(drawing);
    if (renderer.defaultSize().isEmpty())
        return {};
    if (size.isEmpty())
        size = renderer.defaultSize();
    if (size.width() > longestSide || size.height() > longestSide)
        return {};
    QImage image(size, QImage::Format_ARGB32);
    if (image.isNull())
        return {};
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.fillRect(image.rect(), ground);
    renderer.render(&painter);
    return image;
}

bool isSimplePage(const QString &page)
{
    // Each table is laid out twice within the one around it, and each tag asks all around it for their style.
    const int mostTables = 12;
    const qint64 mostWork = 100'000'000, workForEach = 300;
    static const QRegularExpression tag("<(/?)([a-z]+)", QRegularExpression::CaseInsensitiveOption);
    static const QSet<QString> endsByItself{ "area", "base", "body", "br", "col", "dd", "dt", "hr", "html", "img",
        "input", "li", "link", "meta", "option", "p", "td", "th", "tr" };
    int tables = 0;
    qint64 levels = 0, work = 0;
    for (auto tags = tag.globalMatch(page); tags.hasNext();) {
        const QRegularExpressionMatch found = tags.next();
        const QString name = found.captured(2).toLower();
        const int step = found.capturedLength(1) ? -1 : 1;
        if (name == "table")
            tables = qMax(tables + step, 0);
        if (!endsByItself.contains(name))
            levels = qMax(levels + step, qint64(0));
        work += levels + workForEach;
        if (tables > mostTables || work > mostWork)
            return false;
    }
    return true;
}
