#include "core/appsettings.h"
#include "core/autocorrectmanager.h"
#include "core/desktopfont.h"
#include "core/filetypemanager.h"
#include "core/mythumbsettings.h"
#include "core/viewsettings.h"
#include "libzov/core/zov.h"
#include "tests/support/testing.h"

#include <QSettings>

class SettingsRecordsTest : public QObject {
    Q_OBJECT

    QTemporaryDir dir;
    int fileCount = 0;

    std::unique_ptr<QSettings> ini(const QByteArray &content)
    {
        const QString path = dir.filePath(QString::number(++fileCount));
        testing::writeFile(path, content);
        return std::make_unique<QSettings>(path, QSettings::IniFormat);
    }

private slots:
    void initTestCase() { zovInit(1); }

    void viewerSettingsOfOlderVersions()
    {
        const struct {
            const char *version, *stored;
            int out, in;
            uint filter;
        } cases[] = {
            { "", "", 0, -1, 0xFFEF },
            { "1.4.0", "zoomQuality=3\nresizeFilter=4", 0, 4, 0xFFEF },
            { "1.4.0", "zoomQuality=2\nresizeFilter=4", -1, 4, 0xFFEF },
            { "1.8.8", "zoomQuality=3\noutZoomFilter=5", 5, -1, 0xFFFF },
        };
        for (const auto &c : cases) {
            AppSettings::instance()->version = c.version;
            ViewSettings view;
            view.load(*ini(QByteArray("[Viewer]\n") + c.stored));
            QCOMPARE(view.outZoomFilter, c.out);
            QCOMPARE(view.inZoomFilter, c.in);
            QCOMPARE(view.viewFilter, c.filter);
        }
    }

    void viewerColorsAndHandSetKeys()
    {
        const auto settings
            = ini("[Viewer]\nbackColor=1 2 3 4\ncheckerColor1=1 2 3 4\nclearColor=1  2\nkeyScrollSpeed=7\n");
        ViewSettings view;
        view.load(*settings);
        QCOMPARE(QColor(view.backColor), QColor(241, 241, 241));
        QCOMPARE(view.checkerColor1, QColor(1, 2, 3, 4));
        QCOMPARE(view.keyScrollSpeed, 7);

        view.keyScrollSpeed = 8;
        view.save(*settings);
        QCOMPARE(settings->value("Viewer/keyScrollSpeed").toInt(), 7);
        QCOMPARE(settings->value("Viewer/checkerColor1").toString(), "1 2 3 4");
    }

    void colorsFollowTheThemeUntilTheUserChooses()
    {
        const QColor light(0, 0, 0), dark(225, 225, 225), red(255, 0, 0);
        const struct {
            const char *stored;
            QColor inLight, inDark;
        } cases[] = {
            { "", light, dark },
            // By versions that stored all of them
            { "[Start]\nstyle=0\n[Appearance]\ndefaultLabelColor=0 0 0\n", light, dark },
            { "[Start]\nstyle=-2\n[Appearance]\ndefaultLabelColor=225 225 225\n", light, dark },
            { "[Start]\nstyle=-2\n[Appearance]\ndefaultLabelColor=0 0 0\n", light, light },
            { "[Appearance]\ndefaultLabelColor=255 0 0\n", red, red },
        };
        const auto inBoth = [](const ThumbAppearance &appearance) {
            Theme::shade = Theme::Dark;
            const QColor inDark = appearance.defaultLabelColor;
            Theme::shade = Theme::Light;
            return std::pair<QColor, QColor>(appearance.defaultLabelColor, inDark);
        };
        for (const auto &c : cases) {
            const auto settings = ini(c.stored);
            ThumbAppearance appearance;
            appearance.load(*settings);
            QCOMPARE(inBoth(appearance), std::pair(c.inLight, c.inDark));
            Theme::shade = Theme::Dark;
            appearance.save(*settings);
            appearance.load(*settings);
            QCOMPARE(inBoth(appearance), std::pair(c.inLight, c.inDark));

            // Black on white, chosen in the dark, is what the light theme has anyway.
            Theme::shade = Theme::Dark;
            appearance.defaultLabelColor = light;
            Theme::shade = Theme::Light;
            appearance.save(*settings);
            appearance.load(*settings);
            QCOMPARE(inBoth(appearance), std::pair(light, light));
        }
    }

    void onlyAChosenFontIsStored()
    {
        const QFont usual = QApplication::font(), chosen("DejaVu Serif", 7);
        QFont large = usual, small = usual;
        large.setPointSizeF(usual.pointSizeF() * 1.5);
        small.setPointSizeF(usual.pointSizeF() * 0.8);
        // By earlier versions, before "Large Text" was switched on
        const struct {
            QFont thumbnails, viewer, shown;
        } cases[] = {
            { usual, usual, large },
            { chosen, usual, chosen },
            { small, usual, small },
            { chosen, chosen, chosen },
        };
        for (const auto &c : cases) {
            const auto settings = ini("");
            settings->setValue("Appearance/labelFont", c.thumbnails);
            settings->setValue("Viewer/infoFont", c.viewer);
            QApplication::setFont(large);
            forgetDesktopFont(*settings);
            MyThumbSettings record;
            for (int start = 0; start < 2; ++start) {
                record.load(*settings);
                QCOMPARE(record.appearance.labelFont, c.shown);
                record.save(*settings);
                forgetDesktopFont(*settings);
            }
            QApplication::setFont(usual);
            record.load(*settings);
            QCOMPARE(record.appearance.labelFont, c.shown == large ? usual : c.shown);
        }
    }

    void browserSettingsSurviveTheFile()
    {
        const auto settings
            = ini("[Browser]\nsortOrder=-5\nsort=7\ncategoryStatus=\"1,,0,1\"\ncatFirst=5\ncolorLabel=None\n"
                  "[ColorLabel]\nlabel_5=\nread_3=Vert\n");
        MyThumbSettings record;
        record.load(*settings);
        record.load(*settings);
        QCOMPARE(record.view.sort, 0);
        QCOMPARE(record.view.sortNameMethod, 1);
        QVERIFY(record.catFirst);
        QCOMPARE(record.metadataOptions.colorLabels.size(), 10);
        QCOMPARE(record.appearance.thumbLabels, QVector<int>({ 1, 55, 2, 39, 54 }));
        QCOMPARE(record.labelName(0), "None");
        QCOMPARE(record.labelName(5), "Later");
        QCOMPARE(record.ratingNames().last(), "Excellent");

        record.view.custom1Ext.clear();
        record.folderColor[4] = Qt::red;
        record.appearance.labelColors[1] = Qt::blue;
        record.metadataOptions.sidecarFlags.fill(false);
        record.save(*settings);
        settings->sync();
        QVERIFY(!settings->contains("Browser/noDrag") && !settings->contains("Appearance/labelColor-0"));

        MyThumbSettings again;
        again.load(*ini(testing::readFile(settings->fileName())));
        QCOMPARE(again.categoryStatus, QVector<bool>({ true, false, true }));
        QCOMPARE(again.view.custom1Ext, QStringList());
        QCOMPARE(again.ratingNames().size(), 6);
        QCOMPARE(again.folderColor[4], QColor(Qt::red));
        QCOMPARE(again.appearance.labelColors, record.appearance.labelColors);
        QCOMPARE(again.metadataOptions.colorLabels[3].readValues, QStringList("Vert"));
        QCOMPARE(again.metadataOptions.colorLabels[1].readValues, QStringList({ "Red", "Select" }));
        QCOMPARE(again.metadataOptions.sidecarFlags, record.metadataOptions.sidecarFlags);
    }

    void drawingsAreHiddenOnlyByChoice()
    {
        const QString excluded = "custom1Ext=htm, html, mht, mhtml, xml, xhtml, eml, nws, url, svg";
        const struct {
            QString stored;
            bool hidden;
        } cases[] = { { "", false }, { excluded + ", svgz", false }, { excluded, true }, { "custom1Ext=svg", true } };
        for (const auto &c : cases) {
            MyThumbSettings record;
            record.load(*ini(("[Browser]\n" + c.stored).toUtf8()));
            QCOMPARE(record.view.custom1Ext.contains("svg"), c.hidden);
            record.view.custom1Ext = FileViewSettings().custom1Ext + QStringList{ "svg", "svgz" };
            const auto chosen = ini("");
            record.save(*chosen);
            record.load(*chosen);
            QVERIFY(record.view.custom1Ext.contains("svg"));
        }
    }

    void formatColors()
    {
        const auto settings = ini("");
        ThumbAppearance appearance;
        appearance.load(*settings);
        QCOMPARE(appearance.formatColor("JPE", zovGetFormatIndexByName("jpeg")).backColor, QColor(237, 237, 202));

        for (int i = 0; i < 14; ++i)
            appearance.formatColors.append({ QString("*.x%1").arg(i), -1, Qt::red, Qt::white });
        appearance.save(*settings);
        appearance.formatColors.remove(1, 7);
        appearance.save(*settings);
        appearance.load(*settings);
        QCOMPARE(appearance.formatColors.size(), 33);
        QCOMPARE(appearance.formatColor("X13", -1).textColor, QColor(Qt::white));
        QVERIFY(appearance.formatColor("x14", -1).text.isEmpty());
    }

    void fileTypes()
    {
        const auto settings = ini("");
        FileTypeManager types;
        types.readCategories(*settings);
        const struct {
            const char *name;
            uint type;
        } cases[] = {
            { "PHOTO.JPG", 0x8000 },
            { "a.tar.gz", 0x1000 },
            { "a.mkv", 0x200 },
            { "a.flv", 0x200 },
            { "a.svg", 0x2000 },
            { "jpg", 0 },
            { "/a.jpg/b", 0 },
        };
        for (const auto &c : cases)
            QCOMPARE(types.typeOf(c.name), c.type);

        types.addExtensions(FileTypeManager::Audio, "ogg, mp3");
        types.writeCategories(*settings);
        QCOMPARE(settings->value("Format/audio").toString(), "mp3 ogg");
    }

    void autoCorrectFile()
    {
        const QString path = AutoCorrectManager::filePath();
        QCOMPARE(AutoCorrectManager().delimiter(), QChar('/'));
        QVERIFY(testing::writeFile(path, "\xEF\xBB\xBFNY\tNew\tYork\r\n!!note\tx\nno tab\n!a\t\xC3\xA4\n"));
        AutoCorrectManager manager;
        QCOMPARE(manager.table(), AutoCorrectManager::Table({ { "ny", "New\tYork" }, { "!a", "ä" } }));
        QVERIFY(manager.delimiter().isNull());

        manager.setEntries({ { "LA", "Los Angeles" } });
        manager.setDelimiter('#');
        QVERIFY(manager.save());
        const AutoCorrectManager again;
        QCOMPARE(again.table(), manager.table());
        QCOMPARE(again.delimiter(), QChar('#'));

        // Two instances: the last to save keeps what the other has added, changed and deleted.
        AutoCorrectManager other;
        other.clear();
        other.setEntries({ { "ny", "New York" }, { "la", "Los Angeles" }, { "sf", "San Francisco" } });
        QVERIFY(other.save());
        manager.setEntries({ { "dc", "Washington" } });
        QVERIFY(manager.save());
        QCOMPARE(AutoCorrectManager().table(),
            AutoCorrectManager::Table(
                { { "ny", "New York" }, { "la", "Los Angeles" }, { "sf", "San Francisco" }, { "dc", "Washington" } }));

        QVERIFY(QFile::remove(path) && QDir().mkdir(path));
        manager.clear();
        QVERIFY(!manager.save());
    }
};

TEST_CLASS(SettingsRecordsTest)
#include "settingsrecords_test.moc"
