/*
 * Registers the program with the desktop, makes it the default for file types and takes all that
 * back, reading the real desktop entry and mimeapps.list after the steps. The files lie where
 * QStandardPaths points, so the tests need data and config folders of their own. Two of them
 * change environment variables and leave it to a scope guard to restore them, which also works
 * when a check fails halfway.
 */
#include "platform/associations.h"
#include "platform/linux/desktop/desktopentry.h"
#include "tests/support/testing.h"

#include <QScopeGuard>
#include <QStandardPaths>

class AssociationsTest : public QObject {
    Q_OBJECT

private slots:
    void anyProgramPathStaysOneArgument()
    {
        // The space, the quotes, the dollar sign and the backslash all have a meaning in an Exec
        // line. The path must be escaped so that splitting the line gives back one argument, with
        // "%F" as the second.
        const QString program = R"(/opt/my "new" $HOME\bin/vistoria)";
        const QString entry
            = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + "/vistoria.desktop";
        QVERIFY(platform::registerApplication(program, "Vistoria", "Viewer", { "jpg", "jpeg", "png", "sld" }));
        const QHash<QString, QString> keys = platform::readKeyGroup(entry, "Desktop Entry");
        QCOMPARE(platform::splitCommand(keys["Exec"]), QStringList({ program, "%F" }));
        // "jpg" and "jpeg" share one type, which is listed once, and "sld" adds none.
        QCOMPARE(keys["MimeType"], "image/jpeg;image/png;");

        QTemporaryDir system;
        // An entry of the same name for the whole system. The user's entry hides it, so it has to
        // take over what it doesn't set itself: the keywords, the translated name, the further
        // action and image/webp. The old Exec must not come along.
        QVERIFY(testing::writeFile(system.filePath("applications/vistoria.desktop"),
            "[Desktop Entry]\nExec=old %F\nMimeType=image/png;image/webp;\nKeywords=photo;\nName[de]=Bilder\n"
            "[Desktop Action New]\nExec=new\n"));
        const QByteArray dataFolders = qgetenv("XDG_DATA_DIRS");
        // An unset variable is different from an empty one, so it is unset again and not set to
        // nothing.
        const auto restoreFolders = qScopeGuard(
            [&] { dataFolders.isNull() ? qunsetenv("XDG_DATA_DIRS") : qputenv("XDG_DATA_DIRS", dataFolders); });
        qputenv("XDG_DATA_DIRS", QFile::encodeName(system.path()));
        QVERIFY(platform::registerApplication(program, "Vistoria", "Viewer", { "jpg", "png" }));
        QCOMPARE(platform::readKeyGroup(entry, "Desktop Entry")["MimeType"], "image/jpeg;image/png;image/webp;");
        QVERIFY(
            testing::readFile(entry).endsWith("\nKeywords=photo;\nName[de]=Bilder\n[Desktop Action New]\nExec=new\n"));
        QCOMPARE(platform::splitCommand(platform::readKeyGroup(entry, "Desktop Entry")["Exec"])[0], program);
        QVERIFY(platform::unregisterApplication());
        QVERIFY(!QFile::exists(entry));
    }

    void defaultsOfOtherProgramsSurvive()
    {
        const QString path = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/mimeapps.list";
        const QString applications = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
        // A byte that isn't UTF-8, spaces around an equals sign and a line end of two characters:
        // rewriting the file through a text parser would lose some of it.
        const QByteArray theirs
            = "# m\xefne\n[Default Applications]\nimage/jpeg=other.desktop\ntext/plain = edit.desktop\r\n\n[Added Associations]\nimage/jpeg=third.desktop;\n";
        QVERIFY(testing::writeFile(path, theirs) && testing::writeFile(applications + "/other.desktop", "x"));
        QVERIFY(!platform::isDefaultFor("jpg"));
        QVERIFY(platform::setDefaultFor("jpg"));
        // Set by one extension and asked by another: the default belongs to the type image/jpeg.
        QVERIFY(platform::isDefaultFor("jpeg"));
        QVERIFY(platform::clearDefaultFor("jpg"));
        // Clearing gives the type back to other.desktop, and the rest of the file is the same to
        // the byte.
        QCOMPARE(testing::readFile(path), theirs);

        // Nothing else opens it, so being registered would be enough.
        QVERIFY(platform::setDefaultFor("png") && platform::clearDefaultFor("png"));
        // For png there is no former default to return to, so the program is listed as removed for
        // this type.
        QCOMPARE(testing::readFile(path), theirs + "[Removed Associations]\nimage/png=vistoria.desktop;\n");
        // Becoming the default again has to take that line away, or the two would contradict each
        // other. The empty heading may stay.
        QVERIFY(platform::setDefaultFor("png"));
        QVERIFY(!testing::readFile(path).contains("[Removed Associations]\nimage"));
        QVERIFY(platform::unregisterApplication());
        QCOMPARE(testing::readFile(path), theirs + "[Removed Associations]\n");
    }

    void eachDesktopOpensItsOwnSettings()
    {
        QTemporaryDir folder;
        for (const char *program : { "gnome-control-center", "kcmshell5" }) {
            const QString path = folder.filePath(program);
            QVERIFY(testing::writeFile(path, "#!/bin/sh\necho ${0##*/} > \"${0%/*}/opened\"\n"));
            QVERIFY(QFile::setPermissions(path, QFile::ReadOwner | QFile::ExeOwner));
        }
        const QByteArray path = qgetenv("PATH");
        const auto restore = qScopeGuard([&] {
            qputenv("PATH", path);
            qunsetenv("XDG_CURRENT_DESKTOP");
        });
        qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
        // The variable can hold several names with colons between them, so GNOME has to be found
        // in second place.
        const QPair<const char *, const char *> settings[] = {
            { "ubuntu:GNOME", "gnome-control-center\n" },
            { "KDE", "kcmshell5\n" },
        };
        for (const auto &[desktop, program] : settings) {
            qputenv("XDG_CURRENT_DESKTOP", desktop);
            QVERIFY(platform::openDefaultAppsPage());
            // In the second round the file still holds the first answer, so the comparison is
            // repeated until the new program has written its own.
            QTRY_COMPARE(testing::readFile(folder.filePath("opened")), program);
        }
    }
};

TEST_CLASS(AssociationsTest)
#include "associations_test.moc"
