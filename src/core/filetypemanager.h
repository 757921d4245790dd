// Tells the kind of a file from its extension. Safe on any thread. The image library must be
// initialised before the first use, since its format table is read once.
#pragma once

#include <QHash>
#include <QReadWriteLock>
#include <QString>

class QSettings;

class FileTypeManager {
public:
    enum Type : uint {
        PostScript = 0x1,
        WebPage = 0x2,
        Mng = 0x4,
        Text = 0x8,
        Mpeg = 0x20,
        QuickTime = 0x80,
        Avi = 0x100,
        OtherVideo = 0x200,
        Audio = 0x400,
        Flash = 0x800,
        Archive = 0x1000,
        Svg = 0x2000,
        Image = 0x8000,
        Slideshow = 0x10000,
        OpenDocument = 0x100000,
        OfficeOpenXml = 0x200000,
        CorelDraw = 0x400000,
        Craft = 0x800000,
        Krita = 0x1000000,
        Program = 0x2000000,
        Shortcut = 0x4000000,

        Video = Mpeg | QuickTime | Avi | OtherVideo,
        VideoOrAudio = Video | Audio,
    };

    static FileTypeManager *instance();
    FileTypeManager();

    uint typeOf(const QString &filename) const;
    bool is(const QString &filename, uint mask) const { return typeOf(filename) & mask; }
    // Sorted, each followed by a space.
    QString extensions(uint mask) const;

    void readCategories(QSettings &settings);
    void writeCategories(QSettings &settings) const;
    // Replaces the extensions of one category by those of the list.
    void addExtensions(uint flag, const QString &list);

private:
    void assign(uint flag, const QStringList &extensions);

    mutable QReadWriteLock lock;
    QHash<QString, uint> types;
};
