// The form in which the catalog stores binary values: a text without NUL and quote. Its first byte is an
// offset that was taken from all the others, chosen so that few of them need an escape.
#pragma once

#include <QByteArray>

#include <optional>

namespace BlobText {

QByteArray encoded(const QByteArray &binary);

// Nothing when the text is malformed.
std::optional<QByteArray> decoded(const QByteArray &text);

} // namespace BlobText
