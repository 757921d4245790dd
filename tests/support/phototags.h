// What ExifTool finds in a file, to see what a rewrite has changed.
#pragma once

#include "metadata/exiftool/exiftool.h"

#include <QRegularExpression>
#include <QSet>

namespace testing {

// Without the tags that a rewrite has to change.
inline QSet<QString> tagsOf(const QString &path)
{
    static const QRegularExpression ignored(
        // Where things lie in the file, who wrote it and in which encoding; empty values
        R"(^\[(System|ExifTool|Composite)\]|Offsets?\b|Start\b|MPImageLength|Digest|XMPToolkit|CodedCharacterSet)"
        R"(|RecordVersion|WebP_Flags|FileType +: .*WEBP|:[\s.]*$)"
        // Old names and forms, which the XMP toolkit moves to those of today's standard
        R"(|^\[XMP-(rdf|exif|tiff)\] +(About|GPSDateTime) )"
        "|Headline");
    QSet<QString> tags;
    const QByteArray reply = ExifTool::instance()->run(path, { "-a", "-G1", "-s", "-m" });
    for (const QString &line : QString::fromUtf8(reply).split('\n')) {
        if (!ignored.match(line).hasMatch())
            tags.insert(line.simplified());
    }
    return tags;
}

} // namespace testing
