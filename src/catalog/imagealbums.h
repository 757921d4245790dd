#pragma once

#include <QStringList>

class CDB;

// The names of the albums that hold the file. Being tagged is none.
QStringList albumsOfImage(CDB *catalog, int imageId);
