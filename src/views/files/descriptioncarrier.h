// Takes descriptions along with the files of one copy or move. The description files are read
// before it begins and written after it has ended, since they may be among the files themselves.
// One thread at a time.
#pragma once

#include "disk/sidefiles/descriptionfile.h"

#include <QMap>

class DescriptionCarrier {
public:
    // For each file and folder that may go, also for what lies in a folder: its description file may have to stay.
    void pickUp(const QString &source);
    // For each folder that another may be merged into, which would replace its description file.
    void keepThoseIn(const QString &folder);

    // A file without a description keeps the one that it finds, unless that was of another photo.
    void arrived(const QString &source, const QString &target, bool moved, bool wasAnother);
    // False when a description could not be written to its new place.
    bool finish();

private:
    struct Description {
        QString text;
        bool utf8 = false;
        bool isFolder = false; // what it describes
    };

    struct Delivery {
        QString source;
        QString target;
        Description description;
        bool moved;
    };

    Description read(const QString &path);

    DescriptionFile reader;
    QHash<QString, Description> pickedUp;
    QMap<QString, Description> kept; // sorted, so folder by folder
    QVector<Delivery> deliveries;
};
