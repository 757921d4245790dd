#include "core/appsettings.h"
#include "disk/archive/archive.h"
#include "tests/support/dialogs.h"
#include "tests/support/webserver.h"
#include "tools/share/addoninstall.h"
#include "tools/share/customtreewidgetitem.h"
#include "tools/share/dlgplugins.h"

#include <QCryptographicHash>
#include <QMessageBox>
#include <QPushButton>
#include <QTreeWidget>

using namespace testing;

static QByteArray json(QByteArray text)
{
    return text.replace('\'', '"');
}

class AddOnsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<WebServer> server;
    std::unique_ptr<QTemporaryDir> home;

    QString folder() const { return home->filePath("AddOns/"); }

    void pack(const QString &name, const QStringList &files)
    {
        packvault::Archive archive(server->filePath(name), packvault::Archive::ZIP);
        QVERIFY(archive.startEmpty());
        for (const QString &file : files)
            QVERIFY(archive.addFile(file, file.endsWith('/') ? QByteArray() : file.toUtf8()));
        QVERIFY(archive.close());
    }

    QString install(const AddOnEntry &entry)
    {
        AddOnInstall install(entry, folder());
        QSignalSpy finished(&install, &AddOnInstall::finished);
        return finished.wait(patienceMs) ? finished[0][1].toString() : "nothing";
    }

private slots:
    void init()
    {
        server = std::make_unique<WebServer>();
        home = std::make_unique<QTemporaryDir>();
    }

    void catalogue()
    {
        const QVector<AddOnEntry> entries
            = parseCatalogue(json("{'plugins': [{'name': 'p'}, {'version': '1'}, 7],"
                                  " 'addons': [{'name': 'a\\n\\tb', 'version': 2, 'package': ["
                                  "{'platform': 'windows', 'url': 'w'}, {'platform': 'linux', 'url': 'first'},"
                                  "{'platform': 'linux', 'url': 'last', 'sha256': 'AB'}, {'url': 'x'}]}]}"));
        QCOMPARE(entries.size(), 2);
        QCOMPARE(entries[0].name + entries[0].version, QString("a b"));
        QCOMPARE(entries[0].package, QUrl("last"));
        QCOMPARE(entries[0].sha256, QByteArray("ab"));
        QVERIFY(entries[1].isPlugIn && entries[1].package.isEmpty());
        QVERIFY(parseCatalogue("no json").isEmpty());
    }

    void packages()
    {
        pack("good.zip", { "lib/", "lib/a.so", "b.txt", "install.txt" });
        pack("climbs.zip", { "c.txt", "../d.txt" });
        QVERIFY(writeFile(server->filePath("page.zip"), "<html>"));
        const QByteArray hash
            = QCryptographicHash::hash(readFile(server->filePath("good.zip")), QCryptographicHash::Sha256).toHex();
        const auto entry = [](const QString &url, const QByteArray &sha = QByteArray()) {
            return AddOnEntry{ false, "An add-on", QString(), "1.0", url, sha };
        };
        const struct {
            AddOnEntry entry;
            const char *problem;
        } refused[] = {
            { entry(server->address("/climbs.zip")), "Extracting" },
            { entry(server->address("/page.zip")), "Extracting" },
            { entry(server->address("/good.zip"), "ab"), "announced" },
            { entry(server->address("/gone.zip")), "Not Found" },
            { entry("http://addons.test/x.zip"), "secure" },
            { entry(server->address("/to/http://addons.test/x.zip")), "canceled" },
        };
        for (const auto &r : refused) {
            const QString problem = install(r.entry);
            QVERIFY2(problem.contains(r.problem), qPrintable(problem));
            QVERIFY(readInstalledNames(folder()).isEmpty() && !QFile::exists(folder() + "c.txt"));
        }
        QCOMPARE(install(entry(server->address("/to/" + server->address("/good.zip")), hash)), QString());
        QCOMPARE(readFile(folder() + "lib/a.so"), QByteArray("lib/a.so"));
        QCOMPARE(readFile(folder() + "install.txt"), QByteArray("An add-on\n\t1.0\n\tlib\n\tlib/a.so\n\tb.txt\n"));
        QCOMPARE(readInstalledNames(folder()), QStringList{ "An add-on" });
    }

    void silentServer()
    {
        AddOnInstall install({ false, "a", QString(), "1", server->address("/silent"), QByteArray() }, folder());
        QSignalSpy finished(&install, &AddOnInstall::finished);
        QTRY_VERIFY(!server->requests().isEmpty());
        install.abort();
        QVERIFY(finished.count() == 1 || finished.wait(patienceMs));
    }

    void dialogInstallsOneAfterTheOther()
    {
        AppSettings::instance()->settings().setValue("Addresses/addonServer", server->address());
        pack("good.zip", { "test-a.so" });
        const QByteArray package = "'package': [{'platform': 'linux', 'url': '" + server->address("/good.zip").toUtf8();
        QVERIFY(writeFile(server->filePath("PlugIns/Vistoria/plugins.json"),
            json("{'addons': [{'name': 'a', " + package + "'}]}, {'name': 'b', " + package
                + "'}]}, {'name': 'd', 'package': [{'platform': 'macos', 'url': 'x'}]}]}")));
        const QString target = AppSettings::instance()->userAddOnsFolder();
        QObject scope;
        whenShown<DlgPlugins>(&scope, [&](DlgPlugins *dialog) {
            QTRY_COMPARE(dialog->findChildren<CustomTreeWidgetItem *>().size(), 2);
            QCOMPARE(
                dialog->findChild<QTreeWidget *>("twAddons")->topLevelItem(0)->text(1), "a"); // it has no description
            for (CustomTreeWidgetItem *row : dialog->findChildren<CustomTreeWidgetItem *>())
                row->findChild<QPushButton *>()->click();
            QTRY_COMPARE(readInstalledNames(target), QStringList({ "a", "b" }));
            dialog->reject();
        });
        DlgPlugins(nullptr).execDialog();
        QVERIFY(QFile::exists(target + "test-a.so"));
    }
};

TEST_CLASS(AddOnsTest)
#include "addons_test.moc"
