// The form in which passwords stand in the settings: AES under a key of this installation, written
// as Base32. It keeps them from being read over a shoulder; the key lies in the same store, which
// only its owner may read. GUI thread.
#pragma once

#include <QString>

class CRijndael;

// Blanks at the end are lost.
QString encryptPassword(const QString &password);
QString decryptPassword(const QString &stored);

QString encryptPassword(CRijndael &cipher, const QString &password);
QString decryptPassword(CRijndael &cipher, const QString &stored);

// Both answer how much they wrote; decoding answers -1 at a character that is no symbol.
int base32Encode(char *out, int outSize, const char *data, int length);
int base32Decode(char *out, int outSize, const char *text, int length);
