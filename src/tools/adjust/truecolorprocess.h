// Lets an operation work on every kind of picture: one that it can't change as it is becomes true colour first.
#pragma once

#include "views/edit/bitmapprocessbase.h"

#include <memory>

class TrueColorProcess : public BitmapProcessBase {
public:
    explicit TrueColorProcess(std::unique_ptr<BitmapProcessBase> operation)
        : operation(std::move(operation))
    {
    }

    Bitmap &process(Bitmap &result, const Bitmap &source, const QRect &area) override;

private:
    const std::unique_ptr<BitmapProcessBase> operation;
};

// With an alpha channel when a colour of the map is transparent. Null when memory runs out.
Bitmap inTrueColor(const Bitmap &image);
