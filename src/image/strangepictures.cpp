/*
 * Filters SVG drawings, embedded pictures and web pages before Qt gets them. A drawing passes
 * through readSvg(), which unpacks it and has withOwnLinks() write it anew, and then drawReadSvg()
 * paints the result. Links on the way go through plainLink(), which keeps references into the
 * drawing and pictures that readPlain() can decode. An empty result stands for a refusal at each
 * stage, so callers need no other error. isSimplePage() stands apart and estimates the work of a
 * layout.
 */
#include "image/strangepictures.h"

#include "libzov/formats/common/inflate.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QPainter>
#include <QRegularExpression>
#include <QSvgRenderer>
#include <QXmlStreamReader>

#include <cmath>

// In bytes, 128 MiB. It limits the file as it is read as well as the text that is unpacked from
// it.
static const qint64 largestDrawing = 128 << 20;
// A larger picture is reduced to a quarter of this. For 20000 by 10000 pixels the factor is the
// root of 25 / 200 million, about 0.354, which gives 7071 by 3536.
static const qint64 mostPixels = 100'000'000;
// Qt calls itself for each.
static const int mostLevels = 256;

// Sets `isReduced` before the first return, so callers may pass a variable without a value.
static QImage readPlain(const QByteArray &data, bool *isReduced)
{
    QBuffer buffer;
    buffer.setData(data);
    QImageReader reader(&buffer);
    static const QByteArrayList formats{ "png", "jpeg", "gif", "webp", "bmp" };
    const QSize size = reader.size();
    const qint64 pixels = qint64(size.width()) * size.height();
    *isReduced = pixels > mostPixels;
    // The format is told by the bytes, not by what a link claims. A picture over the limit also
    // needs a reader that scales while decoding; otherwise the full size would be in memory first.
    if (!formats.contains(reader.format()) || (*isReduced && !reader.supportsOption(QImageIOHandler::ScaledSize)))
        return {};
    // More than a sheet of paper shows, and quick to code again
    if (*isReduced)
        reader.setScaledSize(size * std::sqrt(mostPixels / 4 / double(pixels)));
    return reader.read();
}

QImage plainPicture(const QByteArray &data)
{
    bool isReduced;
    return readPlain(data, &isReduced);
}

// Empty without "data:" at the start or without the mark. Line breaks inside the link do no harm,
// since fromBase64() skips what isn't Base64.
static QByteArray dataInLink(const QString &link)
{
    const QString mark = "base64,";
    const int start = link.lastIndexOf(mark);
    if (!link.startsWith("data:") || start < 0)
        return {};
    return QByteArray::fromBase64(link.mid(start + mark.size()).toLatin1());
}

QImage pictureInLink(const QString &link)
{
    return plainPicture(dataInLink(link));
}

// With a smaller picture if need be; empty for what isn't plain.
static QString plainLink(const QString &link)
{
    // Points to an element of the same drawing.
    if (link.startsWith('#'))
        return link;
    bool isReduced;
    const QImage picture = readPlain(dataInLink(link), &isReduced);
    // The picture is decoded even if the link then stays as it is, for only this shows that it is
    // one.
    if (picture.isNull() || !isReduced)
        return picture.isNull() ? QString() : link;
    // JPEG would lose the transparency.
    const QByteArray format = picture.hasAlphaChannel() ? "png" : "jpeg";
    QBuffer coded;
    picture.save(&coded, format, 90);
    return "data:image/" + format + ";base64," + coded.data().toBase64();
}

// The text of style sheets stays, since only an instruction before the drawing fetches one from elsewhere. Entities are
// resolved on the way, so that no link can hide in them.
static QByteArray withOwnLinks(const QByteArray &drawing)
{
    QXmlStreamReader in(drawing);
    // Prefixes and xmlns declarations then arrive as plain names and attributes and are written
    // back unchanged.
    in.setNamespaceProcessing(false);
    QByteArray result;
    QXmlStreamWriter out(&result);
    for (int levels = 0; !in.atEnd();) {
        in.readNext();
        // Only elements with their attributes and characters are copied. Comments, processing
        // instructions and the document type are dropped.
        if (in.isStartElement()) {
            if (++levels > mostLevels)
                return {};
            out.writeStartElement(in.qualifiedName().toString());
            for (const QXmlStreamAttribute &attribute : in.attributes()) {
                const QString name = attribute.qualifiedName().toString();
                QString value = attribute.value().toString();
                // Matches "href" and "xlink:href" alike, whatever the prefix.
                const bool isLink = name.endsWith("href");
                if (isLink)
                    value = plainLink(value);
                // A refused link loses its attribute, but the element stays. Other attributes are
                // kept even when they are empty.
                if (!isLink || !value.isEmpty())
                    out.writeAttribute(name, value);
            }
        } else if (in.isEndElement()) {
            --levels;
            out.writeEndElement();
        } else if (in.isCharacters()) {
            out.writeCharacters(in.text().toString());
        }
    }
    // After an error the result is cut off somewhere, so none of it is used.
    return in.hasError() ? QByteArray() : result;
}

QByteArray readSvg(const QString &path)
{
    QFile file(path);
    // Asked before opening, because opening or reading a device or a pipe might block.
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly))
        return {};
    // One byte more than allowed, so that the check at the end can tell a file that is too large
    // from one that just fits.
    QByteArray drawing = file.read(largestDrawing + 1);
    // The mark of gzip, as in .svgz files. The limit goes along, since a small file can unpack to
    // a huge text.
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
    // Also catches the empty answer of readSvg().
    if (renderer.defaultSize().isEmpty())
        return {};
    if (size.isEmpty())
        size = renderer.defaultSize();
    // Comes after the default has been filled in, so it holds for the caller's size and the
    // file's.
    if (size.width() > longestSide || size.height() > longestSide)
        return {};
    QImage image(size, QImage::Format_ARGB32);
    if (image.isNull())
        return {};
    // A new image has undefined pixels, and the default ground is a brush that paints nothing.
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.fillRect(image.rect(), ground);
    renderer.render(&painter);
    return image;
}

// Counts tags in a single pass without parsing the page, so the answer is an estimate. It stops as
// soon as a limit is passed.
bool isSimplePage(const QString &page)
{
    // Each table is laid out twice within the one around it, and each tag asks all around it for their style.
    const int mostTables = 12;
    // Each tag costs 300 plus the number of elements open around it. A flat page of 330000 line
    // breaks still passes, while tags that are all nested reach the limit after about 13800.
    const qint64 mostWork = 100'000'000, workForEach = 300;
    static const QRegularExpression tag("<(/?)([a-z]+)", QRegularExpression::CaseInsensitiveOption);
    // Their end tags are often left out or don't exist. If they counted, a long list of paragraphs
    // would look like deep nesting.
    static const QSet<QString> endsByItself{ "area", "base", "body", "br", "col", "dd", "dt", "hr", "html", "img",
        "input", "li", "link", "meta", "option", "p", "td", "th", "tr" };
    int tables = 0;
    qint64 levels = 0, work = 0;
    for (auto tags = tag.globalMatch(page); tags.hasNext();) {
        const QRegularExpressionMatch found = tags.next();
        const QString name = found.captured(2).toLower();
        const int step = found.capturedLength(1) ? -1 : 1;
        // Surplus end tags stop at zero; otherwise they could make up for tables that are opened
        // later.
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
