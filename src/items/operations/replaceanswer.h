// What becomes of a file whose new place is taken by another.
#pragma once

#include <QString>

#include <functional>

struct ReplaceAnswer {
    enum Answer { CancelAll, Skip, SkipAll, Overwrite, OverwriteAll, Rename };
};

// Asks the user. With Rename the target becomes the path that the user chose.
using ReplaceQuestion = std::function<ReplaceAnswer::Answer(const QString &source, QString &target)>;
