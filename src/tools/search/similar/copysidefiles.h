// What lies beside a photo and belongs to it: sidecars with its stars and keywords, a raw developer's settings, its
// line in the folder's descriptions.
#pragma once

#include <QStringList>

// Before a file is deleted: its copy gets what it lacks of that. False when something could not be written.
bool giveSideFilesToCopy(const QString &path, const QString &copy);
// Whether the file is such a side file of a picture or film that there is.
bool belongsToPicture(const QString &path);
