#include "catalog/cdb.h"
#include "catalog/sqlconnection.h"
#include "core/appsettings.h"
#include "core/filetypemanager.h"
#include "core/knownformats.h"
#include "disk/archive/archive.h"
#include "disk/sidefiles/companionfiles.h"
#include "image/bitmap.h"
#include "items/model/itemselection.h"
#include "items/model/temporaryfilelist.h"
#include "items/operations/fileoperation.h"
#include "items/operations/renamefile.h"
#include "libzov/core/zov.h"
#include "platform/components.h"
#include "platform/shell.h"
#include "tests/support/dialogs.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "views/files/copier/qtotherdialog.h"
#include "views/files/dlgfile.h"
#include "views/files/dlgfilereplace.h"
#include "views/files/dropitems.h"
#include "views/files/filenamevalidator.h"
#include "views/files/myfiledialog.h"
#include "views/files/openwith.h"
#include "views/files/openwithmenu.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QCompleter>
#include <QMessageBox>
#include <QPushButton>
#include <QStandardPaths>
#include <QTcpServer>
#include <QTcpSocket>

using testing::readFile;
using testing::writeFile;

class FileCommandsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> scratch;

    QString at(const QString &name) const { return scratch->filePath(name); }

    void makeRated(const QString &folder, const QString &name)
    {
        writeFile(at(folder + name), name.toUtf8());
        DescriptionFile().setDescription(at(folder + name), "about " + name);
        QVERIFY(CDB::instance()->setRating(at(folder) + name, 4, 1, QDateTime::currentDateTime()) > 0);
    }

    // Which of the file, its description and its rating are there.
    QString traces(const QString &folder, const QString &name) const
    {
        const int id = CDB::instance()->getImageId(at(folder) + name);
        return QString(QFileInfo::exists(at(folder + name)) ? "F" : "-")
            + (DescriptionFile().description(at(folder + name)).isEmpty() ? "-" : "D")
            + (id > 0 && CDB::instance()->getRating(id) == 4 ? "R" : "-");
    }

    static bool closeNotice()
    {
        auto *box = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        return box && box->close();
    }

private slots:
    void initTestCase()
    {
        testing::startImageLibrary();
        FileTypeManager::instance()->readCategories(AppSettings::instance()->settings());
    }

    void init()
    {
        scratch = std::make_unique<QTemporaryDir>(QDir::homePath() + "/XXXXXX");
        QDir().mkpath(at("to"));
    }

    void descriptionAndRatingFollow()
    {
        makeRated("from/", "a.jpg");
        makeRated("from/", "b.jpg");
        makeRated("from/sub/", "c.jpg");
        MyFileDialog().copyFiles(ItemSelection::fromPaths({ at("from/a.jpg"), at("from/sub") }), at("to"));
        QCOMPARE(traces("from/", "a.jpg") + traces("to/", "a.jpg") + traces("to/sub/", "c.jpg"), "FDRFDRFDR");

        QDir().mkpath(at("moved"));
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("from/b.jpg"), at("from/sub/") }), at("moved/"));
        QCOMPARE(traces("from/", "b.jpg") + traces("moved/", "b.jpg"), "---FDR");
        QCOMPARE(traces("from/sub/", "c.jpg") + traces("moved/sub/", "c.jpg"), "---FDR");
    }

    void descriptionFileMovesWithItsFiles()
    {
        makeRated("from/", "a.jpg");
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("from/descript.ion"), at("from/a.jpg") }), at("to"));
        QCOMPARE(traces("from/", "a.jpg") + traces("to/", "a.jpg"), "---FDR");
    }

    void mergedFoldersKeepBothDescriptions()
    {
        makeRated("from/sub/", "new.jpg");
        makeRated("to/sub/", "old.jpg");
        DescriptionFile().setDescription(at("to/sub"), "the folder");
        QObject scope;
        testing::whenShown<QMessageBox>(&scope, [](QMessageBox *box) {
            for (QAbstractButton *button : box->buttons()) {
                if (button->text() == "Merge")
                    button->click();
            }
        });
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("from/sub") }), at("to"));
        QCOMPARE(traces("to/sub/", "new.jpg") + traces("to/sub/", "old.jpg"), "FDRFDR");
        QCOMPARE(DescriptionFile().description(at("to/sub")), "the folder");
        QVERIFY(!QFileInfo::exists(at("from/sub")));
    }

    void renameReplacesNothingAndStaysInTheFolder()
    {
        makeRated("from/", "a.jpg");
        writeFile(at("from/A.JPG"), "other");
        const FileOperation::File file(at("from/a.jpg"));
        for (const char *name : { "A.JPG", "../to/a.jpg", "..", "" })
            QVERIFY2(!renameItemFileWithCompanions(at("from/"), file, name), name);
        QCOMPARE(readFile(at("from/A.JPG")), "other");
        QVERIFY(renameItemFileWithCompanions(at("from/"), file, "b.jpg"));
        QCOMPARE(traces("from/", "a.jpg") + traces("from/", "b.jpg"), "---FDR");
    }

    void folderStaysOutOfItself()
    {
        makeRated("from/sub/", "a.jpg");
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("from") }), at("from/sub"));
        QCOMPARE(traces("from/sub/", "a.jpg"), "FDR");
        QVERIFY(!QFileInfo::exists(at("from/sub/from")));
    }

    void conflictRenames()
    {
        writeFile(at("README"), "new");
        writeFile(at("to/README"), "old");
        QObject scope;
        testing::whenShown<DlgFileReplace>(&scope, [](DlgFileReplace *dialog) {
            dialog->findChild<QLineEdit *>("leNewName")->setText("other");
            dialog->findChild<QPushButton *>("pbRename")->click();
        });
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("README") }), at("to"));
        QCOMPARE(readFile(at("to/README")) + readFile(at("to/other")), "oldnew");
    }

    void ratingsAreSafeWhileAQuestionIsOpen()
    {
        makeRated("from/", "a.jpg");
        makeRated("from/", "b.jpg");
        writeFile(at("to/b.jpg"), "old");
        QStringList stored;
        QObject scope;
        testing::whenShown<DlgFileReplace>(&scope, [&](DlgFileReplace *dialog) {
            SqlConnection other;
            other.open(
                (AppSettings::instance()->catalogFolder() + "Lumora.db").toUtf8(), SqlConnection::Access::existing);
            other.query("SELECT Filename FROM Images JOIN Folders USING (FolderID) WHERE Pathname = ?", { at("to/") },
                [&](const SqlRow &row) { stored.append(row.text(0)); });
            dialog->reject();
        });
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("from/a.jpg"), at("from/b.jpg") }), at("to"));
        QCOMPARE(stored, QStringList{ "a.jpg" });
    }

    // As on a locked card. Nobody can remove this one.
    void whatCannotLeaveItsPlaceIsCopied()
    {
        const QString path = "/proc/version";
        QVERIFY(CDB::instance()->setRating(path, 4, 1, QDateTime::currentDateTime()) > 0);
        for (const char *button : { "skipButton", "skipAllButton", "cancelButton" }) {
            QObject scope;
            testing::whenShown<QtOtherDialog>(
                &scope, [=](QtOtherDialog *dialog) { dialog->findChild<QPushButton *>(button)->click(); });
            MyFileDialog().moveFiles(ItemSelection::fromPaths({ path }), at("to"));
            QCOMPARE(traces("to/", "version"), "F-R");
            QVERIFY(QFile::remove(at("to/version")));
        }
    }

    void descriptionThatCannotFollowStaysAndIsReported()
    {
        writeFile(at("from/a.jpg"), "a");
        DescriptionFile().setDescription(at("from/a.jpg"), "At the lake");
        QVERIFY(QDir().mkdir(at("to/descript.ion")));
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("from/a.jpg") }), at("to"));
        QVERIFY(closeNotice());
        QCOMPARE(traces("from/", "a.jpg") + traces("to/", "a.jpg"), "-D-F--");
    }

    void whoDeletesTheOldFileGetsTheNewOne()
    {
        for (const QString name : { "a.dng", "a.jpg" }) {
            writeFile(at(name), "new");
            writeFile(at("to/" + name), "old");
        }
        QStringList asked;
        QObject scope;
        testing::whileShown<DlgFileReplace>(&scope, [&](DlgFileReplace *dialog) {
            asked.append(dialog->findChild<QLineEdit *>("leNewExt")->text());
            testing::whenShown<QMessageBox>(&scope, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
            dialog->findChild<QPushButton *>(asked.size() == 1 ? "pbDelete1" : "pbReplace")->click();
        });
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("a.dng"), at("a.jpg") }), at("to"));
        QCOMPARE(readFile(at("to/a.dng")) + readFile(at("to/a.jpg")), "newnew");
        QCOMPARE(asked, QStringList({ "dng", "jpg" }));
    }

    void conflictTellsOfAFileThatWasNotDeleted()
    {
        writeFile(at("a"), "new");
        writeFile(at("to/a"), "old");
        bool told = false;
        QObject scope;
        testing::whenShown<DlgFileReplace>(&scope, [&](DlgFileReplace *dialog) {
            QFile::remove(at("to/a"));
            testing::whenShown<QMessageBox>(&scope, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
            dialog->findChild<QPushButton *>("pbDelete1")->click();
            told = closeNotice();
            dialog->reject();
        });
        MyFileDialog().moveFiles(ItemSelection::fromPaths({ at("a") }), at("to"));
        QVERIFY(told);
    }

    void duplicatesKeepTheirSidecars()
    {
        CompanionFiles::instance()->setRules(CompanionFiles::defaultRules());
        QList<QUrl> urls;
        for (const QString name : { "a.jpg", "a.xmp", "b.dng", "b.dng.pp3" }) {
            writeFile(at("to/" + name), name.toUtf8());
            urls.append(QUrl::fromLocalFile(at("to/" + name)));
        }
        dropItemsIntoFolder(nullptr, ItemSelection(urls), at("to"), DropCopies);
        for (const QString name : { "a%1.jpg", "a%1.xmp", "b%1.dng", "b%1.dng.pp3" })
            QCOMPARE(readFile(at("to/" + name.arg(" - Copy"))), name.arg("").toUtf8());
    }

    void dropOfLocalAndWebItems()
    {
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        connect(&server, &QTcpServer::newConnection, [&] {
            QTcpSocket *socket = server.nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead,
                [socket] { socket->write("HTTP/1.0 200 OK\r\nContent-Length: 3\r\n\r\nweb"); });
        });
        writeFile(at("to/a.jpg"), "local");
        const QUrl address("http://127.0.0.1:" + QString::number(server.serverPort()) + "/x%2F..%2F..%2Fw.jpg");
        dropItemsIntoFolder(
            nullptr, ItemSelection({ address, QUrl::fromLocalFile(at("to/a.jpg")) }), at("to"), DropCopies);
        QTRY_COMPARE(readFile(at("to/w.jpg")), "web");
        QCOMPARE(QDir(at("to")).entryList(QDir::Files).size(), 3);

        dropItemsIntoFolder(nullptr, ItemSelection(QList<QUrl>{ address }), at("gone"), DropCopies);
        QVERIFY(
            QTest::qWaitFor([told = false]() mutable { return told = told || closeNotice(); }, testing::patienceMs));
    }

    void deletion()
    {
        for (bool toRecycleBin : { false, true }) {
            makeRated("from/", "a.jpg");
            makeRated("from/sub/", "b.jpg");
            makeRated("from/", "missing.jpg");
            QFile::remove(at("from/missing.jpg"));
            writeFile(at("outside/keep"), "kept");
            QFile::link(at("outside"), at("from/sub/link"));
            QFile::link(at("nowhere"), at("from/sub/broken"));
            QFile::link(at("outside"), at("from/link"));

            FileOperation::File file(at("from/a.jpg")), missing(at("from/missing.jpg")), folder(at("from/sub"), true),
                link(at("from/link/"), true);
            QVERIFY(!FileOperation::deleteFiles({ &file, &missing, &folder, &link }, toRecycleBin));
            QVERIFY(file.done && !missing.done && folder.done && link.done);
            QCOMPARE(
                traces("from/", "a.jpg") + traces("from/sub/", "b.jpg") + traces("from/", "missing.jpg"), "-------DR");
            QCOMPARE(readFile(at("outside/keep")), "kept");
        }
    }

    // "a.xmp" may be that of the raw file.
    void deletionLeavesSidecarsOfUnknownFiles()
    {
        CompanionFiles::instance()->setRules(CompanionFiles::defaultRules());
        for (const char *name : { "a.jpg", "a.xmp", "a.iiq", "b.jpg", "b.xmp", "b.jpg_original" })
            writeFile(at("from/") + name, "x");
        FileOperation::File first(at("from/a.jpg")), second(at("from/b.jpg"));
        QVERIFY(FileOperation::deleteFiles({ &first, &second }, false));
        QCOMPARE(QDir(at("from")).entryList({ "*.xmp" }), QStringList("a.xmp"));
    }

    void targetIsRelativeToTheBase()
    {
        QObject scope;
        testing::whenShown<DlgFile>(&scope, [](DlgFile *dialog) {
            dialog->findChild<QComboBox *>("cbPath")->setEditText("../to");
            dialog->accept();
        });
        QCOMPARE(DlgFile::getFolder(nullptr, true, at("from")), at("to/"));

        // What is typed takes the place of that one, and the question names what would be made.
        QString question;
        testing::whenShown<DlgFile>(&scope, [&](DlgFile *dialog) {
            QLineEdit *field = dialog->findChild<QComboBox *>("cbPath")->lineEdit();
            QTRY_COMPARE(field->selectedText(), at("to/"));
            QTest::keyClicks(field, at("new"));
            testing::whenShown<QMessageBox>(&scope, [&](QMessageBox *box) {
                question = box->text();
                box->reject();
            });
            dialog->accept();
        });
        QCOMPARE(DlgFile::getFolder(nullptr, true), QString());
        QVERIFY2(question.endsWith(at("new/")), qPrintable(question));
    }

    void oneEnterTakesATypedFolder()
    {
        QObject scope;
        bool suggested = false;
        testing::whenShown<DlgFile>(&scope, [&](DlgFile *dialog) {
            QLineEdit *field = dialog->findChild<QComboBox *>("cbPath")->lineEdit();
            QWidget *list = field->completer()->popup();
            const bool active = QTest::qWaitForWindowActive(dialog, testing::patienceMs);
            field->selectAll();
            QTest::keyClicks(field, at("to"));
            suggested = active && QTest::qWaitFor([&] { return list->isVisible(); }, testing::patienceMs);
            QTest::keyClick(list, Qt::Key_Return);
            if (dialog->isVisible())
                dialog->reject();
        });
        QCOMPARE(DlgFile::getFolder(nullptr, true), at("to/"));
        QVERIFY(suggested);
    }

    void names()
    {
        const QMap<QString, bool> cases = { { "Shot 12:30 \"a\\b\".png", true }, { "../x", false },
            { QString(255, 'a'), true }, { QString(128, QChar(0xe9)), false } };
        for (auto c = cases.begin(); c != cases.end(); ++c) {
            QString text = c.key();
            int position = 0;
            QCOMPARE(FilenameValidator(true).validate(text, position) == QValidator::Acceptable, c.value());
        }
    }

    void programArguments()
    {
        const QStringList files = { "/a \"b\" %1.jpg", "/e.jpg" };
        const QMap<QString, QStringList> cases = {
            { "", files },
            { "-x \"y z\"", { files[0], files[1], "-x", "y z" } },
            { "-view \"%1\" -q", { "-view", files[0], files[1], "-q" } },
            { "--in=%1", { "--in=" + files[0], files[1] } },
        };
        for (auto c = cases.begin(); c != cases.end(); ++c)
            QCOMPARE(OpenWith::argumentsFor(platform::splitArguments(c.key()), files), c.value());
    }

    void openWithOffersTheInstalledApplications()
    {
        const QString folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + '/';
        QVERIFY(QDir().mkpath(folder));
        const QString entry = "[Desktop Entry]\nType=Application\nName=%1\nExec=cp %f " + at("opened") + "\n%2";
        writeFile(folder + "painter.desktop", entry.arg("Painter", "").toUtf8());
        writeFile(folder + "console.desktop", entry.arg("Console", "Terminal=true\n").toUtf8());
        writeFile(folder + "mimeinfo.cache", "[MIME Cache]\nimage/jpeg=console.desktop;painter.desktop;\n");
        writeFile(at("a b.jpg"), "picture");

        QMenu menu;
        OpenWithMenu programs(&menu, nullptr, [this] { return at("a b.jpg"); });
        emit menu.aboutToShow();
        QStringList names;
        for (const QAction *action : menu.actions())
            names.append(action->text());
        QVERIFY(names.contains("Painter") && !names.contains("Console"));

        connect(&programs, &OpenWithMenu::openWith, this,
            [this](const QStringList &program) { OpenWith::openFiles(program, { at("a b.jpg") }, nullptr); });
        menu.actions().at(names.indexOf("Painter"))->trigger();
        QTRY_COMPARE(readFile(at("opened")), QByteArray("picture"));

        // An empty file is a text.
        writeFile(folder + "writer.desktop", entry.arg("Writer", "Categories=TextEditor;\n").toUtf8());
        writeFile(folder + "mimeinfo.cache", "[MIME Cache]\ntext/plain=writer.desktop;\n");
        writeFile(at("notes"), "");
        QVERIFY(platform::openWithVerb(at("notes"), "edit"));
        QTRY_COMPARE(readFile(at("opened")), QByteArray());
        QVERIFY(QDir(folder).removeRecursively());
    }

    void aRareFormatThatNobodyOpensCanBeSwitchedOn()
    {
        const auto textFor = [this](const QString &name) {
            QString text;
            QObject scope;
            testing::whenShown<QMessageBox>(&scope, [&](QMessageBox *box) {
                text = box->text();
                box->accept();
            });
            writeFile(at(name), "nobody's");
            OpenWith::openFiles({ "program" }, { at(name) }, nullptr);
            return text;
        };
        zovExit();
        zovInit(false);
        QVERIFY(textFor("page.g3").contains("Show all graphic formats"));
        QVERIFY(textFor("page.unknown").endsWith("page.unknown"));
        zovExit();
        testing::startImageLibrary();
    }

    void whatOtherProgramsSaveIsTakenToThePhotos()
    {
        QVERIFY(packvault::Archive(at("a.zip"), packvault::Archive::ZIP).addFile("sub/p.jpg", "picture"));
        const struct {
            const char *path;
            bool edited;
            const char *taken;
        } cases[] = { { "a.zip/sub/p.jpg", false, "p.jpg" }, { "a.zip/sub/p.jpg", true, "p.png" },
            { "photo.jpg", true, "photo.png" } };
        const QStringList painter = { "/bin/sh", "-c \"echo painted > $0; echo $0 > $1\" %1 " + at("opened") };
        for (const auto &c : cases) {
            QFile::remove(at("opened"));
            OpenWith::openImage(painter, at(c.path), nullptr, c.edited ? Bitmap(6, 4, ZOV_RGB) : Bitmap());
            QTRY_VERIFY(!readFile(at("opened")).isEmpty());
            QCOMPARE(TemporaryFileList::instance()->takeChangedFiles(), QStringList(at(c.taken)));
            QCOMPARE(readFile(at(c.taken)), QByteArray("painted\n"));
            // The program may still be busy with an edited picture, which is in no file of the user's.
            TemporaryFileList::instance()->removeAll();
            QCOMPARE(QFile::exists(readFile(at("opened")).trimmed()), c.edited);
            QVERIFY(QFile::remove(at(c.taken)));
        }
    }
};

TEST_CLASS(FileCommandsTest)
#include "filecommands_test.moc"
