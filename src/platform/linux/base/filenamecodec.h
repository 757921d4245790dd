// File names are bytes, and old disks hold some that are not UTF-8. Qt's own codec loses those bytes,
// so such a file could be listed but not opened. This one gives each of them a private character.
#pragma once

#include <QTextCodec>

namespace platform {

class FileNameCodec : public QTextCodec {
public:
    QByteArray name() const override { return "UTF-8-file-names"; }
    int mibEnum() const override { return -106; }

protected:
    QString convertToUnicode(const char *bytes, int length, ConverterState *state) const override;
    QByteArray convertFromUnicode(const QChar *text, int length, ConverterState *state) const override;

private:
    QTextCodec *const utf8 = codecForName("UTF-8");
};

} // namespace platform
