// Names a lens from the numbers in a camera's maker notes. The table is read at the first use and only looked
// at afterwards, so any thread may ask.
#pragma once

#include <QHash>
#include <QStringList>
#include <QVector>

struct LensEntry {
    QString id;
    QString brand;
    QString name;
    float type = 0; // 0 standard, 1 fisheye, 2 tilt and shift
};

class LensIDProperties {
public:
    // The first word of `brand` counts, so a camera's model or maker text will do.
    QVector<LensEntry> findLenses(const QString &brand, const QString &id) const;
    QStringList lensNames(const QString &brand, const QString &id) const;

protected:
    void Initialize();

private:
    QHash<QString, QVector<LensEntry>> table;
};

class MyLensID : public LensIDProperties {
public:
    static const MyLensID *instance();
};
