/*
 * Reduces the library's status to success or failure, and lets a table row supply the operation.
 */
#include "tools/actions/libraryaction.h"

#include "image/bitmap.h"

bool LibraryAction::apply(const QString &, ZOV_BITMAP *image, const ProcessParams &params, const ConvertTarget &) const
{
    return run(image, nullptr, params) == 0;
}

bool LibraryAction::applyInRect(
    const QString &, ZOV_BITMAP *image, const QRect &rect, const ProcessParams &params, const ConvertTarget &) const
{
    const ZOV_RECT region = zovRect(rect);
    // An empty rectangle stands for the whole picture, just as in apply.
    return run(image, rect.isEmpty() ? nullptr : &region, params) == 0;
}

QByteArray TableAction::commandLine(const ProcessParams &params) const
{
    // The command line may be null in a row, whereas run must be set.
    return row.commandLine ? row.commandLine(params).toLatin1() : QByteArray();
}

int TableAction::run(ZOV_BITMAP *image, const ZOV_RECT *region, const ProcessParams &params) const
{
    return row.run(image, region, params);
}
