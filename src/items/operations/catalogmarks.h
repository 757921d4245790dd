// What the catalog alone knows of a file.
#pragma once

#include <QString>

// Before a file goes: what remains of it in `copy` gets the rating, label, categories and albums that it lacks. Any
// thread.
void giveMarksToCopy(const QString &path, const QString &copy);
