// The program as the system knows it: its name and the files that it opens.
#pragma once

#include <QString>

// Offers the program for its files without making it their opener.
bool registerWithSystem(const QString &program);
