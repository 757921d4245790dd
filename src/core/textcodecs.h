// The text encodings that the settings name by number: 0 the locale's, 1-16 ISO 8859-n,
// 17-25 Windows-1250 to 1258, 26 UTF-8, 27 Apple Roman. Any thread.
#pragma once

#include <QString>

class QTextCodec;

// Never null.
QTextCodec *codecByIndex(int index);
QByteArray encodeWithCodec(const QString &text, int index);
QString decodeWithCodec(const QByteArray &bytes, int index);
