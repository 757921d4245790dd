/*
 * Writes and reads slideshow files in a temporary folder. The tests check that options come back
 * unchanged, that two versions of the format are understood, that a failed read or write leaves
 * the old state alone, and that folder entries turn into the pictures inside. Options are compared
 * as one line of text, so a failed comparison shows the values that differ.
 */
#include "tests/support/fulldisk.h"
#include "tests/support/testing.h"
#include "tools/slideshow/slideshowlaunch.h"

class SlideshowFileTest : public QObject {
    Q_OBJECT

    const QTemporaryDir directory;
    // The slash at the end lets names be appended directly and makes root itself usable as a
    // folder entry.
    const QString root = directory.path() + '/';

    static QString text(const QColor &color)
    {
        return QString("%1,%2,%3,%4").arg(color.red()).arg(color.green()).arg(color.blue()).arg(color.alpha());
    }

    // Every field but the files.
    static QString describe(const SlideshowOptions &o)
    {
        QString line;
        QDebug out(&line);
        // A new option has to be added here as well, or its loss would go unnoticed.
        out << o.randomOrder << o.loop << o.stretch << o.titleBar << o.onTop << o.useEffects << text(o.backgroundColor)
            << o.timer << o.winWidth << o.winHeight << o.useTimer << o.fullScreen << o.cursorAutoHide << o.opacity
            << o.effectDuration << o.effects << text(o.textBackColor) << o.useTextBackColor << text(o.textColor)
            << o.font.toString() << o.showInfo << o.info << o.textPosition << o.audioFile;
        return line;
    }

    static SlideshowOptions unusual()
    {
        SlideshowOptions o;
        o.randomOrder = o.loop = o.stretch = o.onTop = o.useEffects = o.cursorAutoHide = o.useTextBackColor = true;
        o.titleBar = o.useTimer = o.fullScreen = o.showInfo = false;
        o.backgroundColor = QColor(1, 2, 3, 4);
        o.textBackColor = QColor(5, 6, 7, 8);
        o.textColor = QColor(9, 10, 11, 12);
        o.timer = 0.05;
        o.winWidth = 801;
        o.winHeight = 602;
        o.opacity = 33;
        o.effectDuration = 250;
        // Not sorted, so a change of order would show.
        o.effects = { 56, 3, 7 };
        o.font = QFont("Monospace", 31, QFont::Bold);
        // The file separates entries by line breaks and keys from values by an equals sign. This
        // text contains both and must not be split there.
        o.info = "f = {EXIF:f}\n = 2";
        o.textPosition = 7;
        return o;
    }

private slots:
    void comesBackWhole()
    {
        SlideshowOptions options = unusual();
        options.audioFile = root + "a=b.mp3";
        // These entries are easily misread: an equals sign in a name, folders ending in a slash, a
        // name of one letter, and a backslash that belongs to the name.
        options.files = QStringList{ root + "x=1.jpg", root + "sub/", root, root + "q", "/elsewhere/2.jpg",
            root + "back\\slash.jpg" };
        // This file really exists. The "sub\b.jpg" of the paths row below doesn't, and there the
        // backslash is read as a folder separator.
        QVERIFY(testing::writeFile(options.files.last(), "x"));
        for (const bool relative : { false, true }) {
            QVERIFY(writeSlideshowFile(root + "show.sld", options, relative));
            SlideshowOptions read;
            QVERIFY(readSlideshowFile(root + "show.sld", read));
            QCOMPARE(describe(read), describe(options));
            QStringList files;
            for (const QString &file : qAsConst(read.files))
                files += QString(file).remove("./"); // the folder itself, and names of one letter
            QCOMPARE(files, options.files);
            // The full path of the picture and of the sound must be in the file when relative is
            // false, and must be missing when it is true.
            for (const char *name : { "x=1.jpg", "a=b.mp3" })
                QCOMPARE(testing::readFile(root + "show.sld").contains(root.toUtf8() + name), !relative);
        }
    }

    void moves()
    {
        SlideshowOptions options;
        options.files = QStringList(root + "old/trip/1.jpg");
        QVERIFY(QDir(root).mkpath("old/trip"));
        QVERIFY(writeSlideshowFile(root + "old/list.sld", options, true));
        // Relative entries are completed with the folder the list is in now, so old/trip/1.jpg is
        // read as new/trip/1.jpg. The picture itself needn't exist.
        QVERIFY(QDir(root).rename("old", "new"));
        QVERIFY(readSlideshowFile(root + "new/list.sld", options));
        QCOMPARE(options.files, QStringList(root + "new/trip/1.jpg"));
    }

    void readsWhatOthersWrote_data()
    {
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<QString>("expected"); // timer, colour, effects, text, sound, files

        const QByteArray v2 = "# Slide Show Sequence v2\r\n", v1 = "# Slide Show Sequence\r\n";
        // Timer 2, black, a dash for effects switched off, and the text. The last space stands
        // before the sound, which is empty.
        const QString usual = "2 0,0,0,255 - {Filename} ";
        const auto row = [](const char *name, const QByteArray &content, const QString &expected) {
            QTest::newRow(name) << content << expected;
        };
        row("header alone", v2, usual);
        row("byte-order mark", "\xEF\xBB\xBF" + v2, usual);
        // 7.5 remains: the line starting with #, the key in small letters, the key without a value
        // and the unknown key are passed over.
        row("keys", v2 + "Use Timer = 1\nTimer = 7.5\n# Timer = 9\ntimer = 8\nTimer\nWhat = 3\n",
            "7.5 0,0,0,255 - {Filename} ");
        row("colours", v2 + "BackgroundColor = 0 0 255 255\nBackgroundColor = x\n", usual);
        // The x becomes 0. The key itself switches effects on, so the next row expects an empty
        // list and no dash.
        row("effects", v2 + "Effects = 3 7 x \n", "2 0,0,0,255 3,7,0 {Filename} ");
        row("no effects", v2 + "Effects =  \n", "2 0,0,0,255  {Filename} ");
        // Backslashes become slashes, a drive letter marks a full path, and other names are
        // completed with the folder of the list. The single letter "a" isn't taken as a file.
        row("paths", v2 + "\"C:\\Pics\\a.jpg\"\r\n\"sub\\b.jpg\"\n\"a\"\nAudio = D:\\m.mp3\n",
            "2 0,0,0,255 - {Filename} D:/m.mp3 C:/Pics/a.jpg ROOT/sub/b.jpg");
        // Version 1 has its colours in the order blue, green, red, so FF0000 gives 0,0,255. Round
        // brackets in the text become curly ones.
        row("version 1",
            v1 + "Timer=3\nBackgroundColor=FF0000\nText=(Filename)\nSoundFilename=\"C:\\m.mp3\"\n\"b.jpg\" \n",
            "3 0,0,255,255 - {Filename} C:/m.mp3 ROOT/b.jpg");
        // Without a Timer line, a version 1 show goes by keys.
        row("version 1 by keys", v1 + "Loop=1\n", "keys 1 0,0,0,255 - {Filename} ");
    }

    void readsWhatOthersWrote()
    {
        QFETCH(QByteArray, content);
        QFETCH(QString, expected);
        QVERIFY(testing::writeFile(root + "other.sld", content));
        SlideshowOptions o;
        QVERIFY(readSlideshowFile(root + "other.sld", o));
        QStringList effects;
        for (const int effect : qAsConst(o.effects))
            effects += QString::number(effect);
        // The last four strings go into a single arg call, so a percent sign in one of them isn't
        // filled in by the next.
        const QString summary
            = QString("%1%2 %3 %4 %5 %6")
                  .arg(o.useTimer ? "" : "keys ")
                  .arg(o.timer)
                  .arg(text(o.backgroundColor), o.useEffects ? effects.join(',') : "-", o.info, o.audioFile);
        // The temporary folder is named differently in each run, so its path is replaced by a
        // fixed word.
        QCOMPARE((QStringList(summary) + o.files).join(' ').replace(root, "ROOT/"), expected);
    }

    void losesNothingOnFailure()
    {
        SlideshowOptions options = unusual();
        options.files = QStringList("/a.jpg");
        const QString before = describe(options), path = root + "kept.sld";
        QVERIFY(testing::writeFile(root + "photo.sld", "no slideshow"));
        // The options are already filled, and neither of the two failing reads may change a part
        // of them.
        QVERIFY(!readSlideshowFile(root + "photo.sld", options));
        QVERIFY(!readSlideshowFile(root + "missing.sld", options));
        QCOMPARE(describe(options), before);
        QCOMPARE(options.files.size(), 1);

        QVERIFY(writeSlideshowFile(path, options, false));
        const QByteArray content = testing::readFile(path);
        // Writing fails while this object lives, so it is made after the first file has been
        // written and read back. The failed write must leave that file as it was.
        const testing::FullDisk full;
        QVERIFY(!writeSlideshowFile(path, SlideshowOptions(), false));
        QCOMPARE(testing::readFile(path), content);
    }

    void foldersBecomeTheirPictures()
    {
        const QString folder = root + "camera/";
        for (const char *name : { "IMG10.JPG", "img2.jpg", "notes.txt", ".hidden.jpg", "sub/d.gif", "sub/.x/e.gif" })
            QVERIFY(testing::writeFile(folder + name, "x"));
        // This link leads back to the folder above it, so following it would go round without end.
        QVERIFY(QFile::link(folder, folder + "sub/up"));
        SlideshowOptions options;
        // The slash at the end marks a folder to be expanded. camera without it stays as it is,
        // and so do entries that don't exist.
        options.files = QStringList{ "/gone.jpg", folder, root + "camera", root + "gone/" };
        QVERIFY(expandFolderEntries(options));
        // img2 comes before IMG10: numbers are compared by value and case is ignored. Subfolders
        // follow the files, while notes.txt and hidden names are left out. The files hold just an
        // x, so the ending decides what is a picture.
        QCOMPARE(options.files,
            QStringList({ "/gone.jpg", folder + "img2.jpg", folder + "IMG10.JPG", folder + "sub/d.gif", root + "camera",
                root + "gone/" }));
    }
};

TEST_CLASS(SlideshowFileTest)
#include "slideshowfile_test.moc"
