// Prints pictures, one in memory at a time. On a worker, while the GUI thread leaves the printer alone.
#pragma once

#include "tools/print/printlayout.h"
#include "tools/print/printpicture.h"

class Printer;
struct LongWork;

struct PrintResult {
    enum Status { Printed, Stopped, Failed };

    Status status = Failed;
    QStringList unreadable; // left out
};

// Where no picture of a page can be read, there is no page.
PrintResult printPictures(
    Printer &printer, const PrintOptions &options, const PictureSources &pictures, LongWork &work);

// Pictures for which the pages have no room in the size that was asked for.
int countReduced(const PrintOptions &options, const PictureSources &pictures, LongWork &work);
