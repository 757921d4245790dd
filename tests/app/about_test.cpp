#include "app/about/aboutwidget.h"
#include "app/about/pluginlist.h"
#include "tests/support/testing.h"

class AboutTest : public QObject {
    Q_OBJECT

private slots:
    void changelogGetsLinks()
    {
        const QString text = "Changelog 1.8\n123: [Browser] <b> http://forum.test/viewtopic.php?t=7";
        QCOMPARE(changelogHtml(text, QUrl("https://bugs.test"), QUrl("https://forum.test/index.php")),
            QString("<b>1.8</b><br><a href=\"https://bugs.test/mantisbt/view.php?id=123\">123</a>: [Browser] &lt;b&gt; "
                    "<a href=\"http://forum.test/viewtopic.php?t=7\">Forum</a>"));
        QVERIFY(!changelogHtml(text, {}, {}).contains("<a "));
    }

    void codecsAreKnownByName()
    {
        QTemporaryDir folder;
        for (const char *name : { "LWF.DLL", "libopenjp2.so.7", "stranger.so", "clip.txt" })
            testing::writeFile(folder.filePath(name), "no code");
        testing::writeFile(folder.filePath("open.so"), "no code");
        QVERIFY(QFile::setPermissions(folder.filePath("open.so"), QFile::ReadOwner | QFile::WriteOther));
        QStringList found;
        for (const PluginEntry &entry : listPlugins(folder.path()))
            found.append(entry.description);
        found.sort();
        QCOMPARE(found,
            QStringList({ "JPEG-2000 format (read/write)", "LuraWave format (read/write)",
                "Not used: others can replace this file" }));
    }
};

TEST_CLASS(AboutTest)
#include "about_test.moc"
