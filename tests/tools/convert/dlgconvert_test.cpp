// The batch window from the first file to the results, as a user works with it.
#include "core/appsettings.h"
#include "items/model/itemmodel.h"
#include "items/model/temporaryfilelist.h"
#include "tests/image/testimages.h"
#include "tests/support/dialogs.h"
#include "tests/support/madefiles.h"
#include "tools/convert/window/convertactionpanel.h"
#include "tools/convert/window/convertexport.h"
#include "tools/convert/window/convertoutput.h"
#include "tools/convert/window/convertpreview.h"
#include "tools/convert/window/convertstatus.h"
#include "tools/convert/window/dlgconvert.h"
#include "tools/convert/window/hotfolders.h"
#include "views/filelist/filelistwidget.h"
#include "views/picture/mybitmapview.h"
#include "views/picture/mybitmapwidget.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QMimeData>
#include <QProgressBar>
#include <QPushButton>
#include <QSettings>
#include <QTabWidget>
#include <QToolButton>

using namespace testing;

class DlgConvertTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> home;
    std::unique_ptr<DlgConvert> window;

    QString at(const QString &name) const { return home->filePath(name); }
    template <class Widget>
    Widget *part(const char *name = "") const
    {
        return window->findChild<Widget *>(QString::fromLatin1(name));
    }
    ConvertActionPanel *actions() const { return part<ConvertActionPanel>("apActionList"); }

    void open(const QStringList &files = {}, const QString &script = QString())
    {
        window = std::make_unique<DlgConvert>();
        window->resize(878, 565);
        window->show();
        window->addFiles(files, script);
    }

    QString writeScript(const QByteArray &content) const
    {
        const bool written
            = writeFile(at("my.lbs"), "<Lumora_script version=\"1.0\" name=\"my\">" + content + "</Lumora_script>");
        return written ? at("my.lbs") : QString();
    }

    // Enough for a run that is still going on after the first result.
    QStringList manyFiles() const
    {
        QStringList files;
        for (int i = 0; i < 300; ++i) {
            files.append(at(QStringLiteral("many%1.png").arg(i)));
            QFile::copy(at("a.png"), files.last());
        }
        return files;
    }

    QString steps() const
    {
        QStringList names;
        for (const ScriptEntry &entry : actions()->scriptEntries())
            names.append(entry.name + (entry.params.contains("active") ? "(off)" : ""));
        return names.join(' ');
    }

    QSize shownSize() const { return part<MyBitmapWidget>("wDstView")->view()->imageSize(); }

private slots:
    void initTestCase() { startImageLibrary(); }

    void init()
    {
        home = std::make_unique<QTemporaryDir>();
        AppSettings::instance()->settings().remove("Convert");
        QVERIFY(quadrants(40, 30).save(at("a.png")) && quadrants(20, 24).save(at("b.png")));
    }
    void cleanup() { window.reset(); }

    void convertsWhatItWasGiven()
    {
        QVERIFY(QDir(home->path()).mkpath("more/deep") && quadrants(8, 8).save(at("more/deep/c.png")));
        open({ at("b.png"), at("more"), at("a.png"), at("b.png") },
            writeScript("<Negative/><Output format='BMP' filename='{Filename}_x'><Options clearItems='1'/></Output>"));
        QCOMPARE(part<FileListWidget>("wFilelist")->fileNames(),
            QStringList({ at("b.png"), at("more/deep/c.png"), at("a.png"), at("b.png") }));
        QSignalSpy finished(part<ConvertStatus>("tab_4"), &ConvertStatus::finished);
        part<QPushButton>("pbConvert")->click();
        QVERIFY(finished.wait(patienceMs));
        for (const char *result : { "a_x.bmp", "b_x.bmp", "more/deep/c_x.bmp" })
            QVERIFY2(QFile::exists(at(result)), result);
        QVERIFY2(!QFile::exists(at("b_x_1.bmp")), "a file that is listed twice was converted twice");
        QCOMPARE(part<FileListWidget>("wFilelist")->fileNames(), QStringList());
        QVERIFY(!part<QPushButton>("pbConvert")->isEnabled());
    }

    void filesHandedOverDuringARunStay()
    {
        open({ at("b.png") }, writeScript("<Output filename='x'><Options clearItems='1'/></Output>"));
        QSignalSpy finished(part<ConvertStatus>("tab_4"), &ConvertStatus::finished);
        part<QPushButton>("pbConvert")->click();
        window->addFiles({ at("a.png") }, QString());
        QVERIFY(finished.wait(patienceMs));
        QCOMPARE(part<FileListWidget>("wFilelist")->fileNames(), QStringList{ at("a.png") });
    }

    // Both would also take the other's results for new files.
    void twoWindowsShareAHotFolder()
    {
        QVERIFY(QDir(home->path()).mkpath("hot"));
        QSettings &settings = AppSettings::instance()->settings();
        settings.setValue("HotFolder/folders", QStringList{ at("hot") });
        settings.setValue("Convert/HotFoldersProcess", true);
        const QString script = writeScript("<Negative/><Output filename='{Filename}_x'/>");
        DlgConvert other;
        other.addFiles({}, script);
        open({}, script);
        QCoreApplication::processEvents();
        QSignalSpy finished(other.findChild<ConvertStatus *>("tab_4"), &ConvertStatus::finished);
        for (const char *name : { "hot/1.png", "hot/2.png" }) {
            QVERIFY(QFile::copy(at("a.png"), at(name)));
            QVERIFY(finished.wait(patienceMs));
        }
        QCOMPARE(QDir(at("hot")).entryList(QDir::Files).join(' '), "1.png 1_x.png 2.png 2_x.png");
        settings.remove("HotFolder");
    }

    // A second run would end the first.
    void hotFoldersWaitForAnAnswer()
    {
        QVERIFY(QDir(home->path()).mkpath("hot"));
        QSettings &settings = AppSettings::instance()->settings();
        settings.setValue("HotFolder/folders", QStringList{ at("hot") });
        settings.setValue("Convert/HotFoldersProcess", true);
        open({}, writeScript("<Negative/><Output archive='nowhere/all'/>"));
        QCoreApplication::processEvents();
        bool asksTwice = false;
        QObject user;
        whenShown<QMessageBox>(&user, [&](QMessageBox *question) {
            QObject hastyUser;
            whileShown<QMessageBox>(&hastyUser, [&](QMessageBox *box) {
                asksTwice |= box != question;
                if (box != question)
                    box->accept();
            });
            QSignalSpy needed(HotFolders::shared().get(), &HotFolders::processNeeded);
            QVERIFY(QFile::copy(at("b.png"), at("hot/2.png")) && needed.wait(patienceMs));
            QCoreApplication::processEvents();
            whenShown<QMessageBox>(&user, [](QMessageBox *next) { next->accept(); });
            question->accept();
        });
        QVERIFY(QFile::copy(at("a.png"), at("hot/1.png")));
        QTRY_COMPARE_WITH_TIMEOUT(part<FileListWidget>("wFilelist")->fileNames(),
            QStringList({ at("hot/1.png"), at("hot/2.png") }), patienceMs);
        QVERIFY(!asksTwice);
        settings.remove("HotFolder");
    }

    void namesTheStepsThatAPresetLoses()
    {
        QString text;
        QObject user;
        whenShown<QMessageBox>(&user, [&](QMessageBox *box) {
            text = box->text();
            box->accept();
        });
        open({}, writeScript("<Black_magic/><Negative/>"));
        QVERIFY(text.contains("Black magic"));
        QCOMPARE(steps(), "Negative");
    }

    // "Don't ask again" is an answer to these changes alone.
    void saysWhatIsDoneToOriginals()
    {
        AppSettings::instance()->showAgain = 0;
        open({ at("a.png") },
            writeScript("<Negative/><Output filename=''><Options overwrite='0' orgDate='1'/></Output>"));
        const auto questionOfRun = [&] {
            QString question;
            QObject user;
            whenShown<QMessageBox>(&user, [&](QMessageBox *box) {
                question = box->text();
                box->checkBox()->setChecked(true);
                box->button(QMessageBox::Yes)->click();
            });
            QSignalSpy finished(part<ConvertStatus>("tab_4"), &ConvertStatus::finished);
            part<QPushButton>("pbConvert")->click();
            return finished.wait(patienceMs) ? question.simplified() : "no run";
        };
        const QString changes = "Actions: Negative Their colours become sRGB", quality = " JPEG quality: 85 Do you";
        QVERIFY(questionOfRun().contains(changes + quality));
        QCOMPARE(questionOfRun(), QString());
        part<QCheckBox>("cbOrgDate")->setChecked(false);
        QVERIFY(questionOfRun().contains(changes + " Their files get today's date"));
        part<QCheckBox>("cbOrgDate")->setChecked(true);
        part<QComboBox>("cbOverwrite")->setCurrentIndex(ConvertSettings::Rename);
        QCOMPARE(questionOfRun(), QString());
        part<QCheckBox>("cbDelOrg")->setChecked(true);
        QVERIFY(questionOfRun().contains("Only the results stay. " + changes + quality));
        part<QCheckBox>("cbKeepMeta")->setChecked(false);
        auto *format = part<QComboBox>("cbFormat");
        format->setCurrentIndex(format->findData(zovGetFormatIndexByName("jpeg")));
        QVERIFY(questionOfRun().contains("captions, keywords and stars" + quality));
    }

    void resultsDoNotGoWithExtractedFiles()
    {
        const QString extracted = TemporaryFileList::instance()->create() + "/a.png";
        QVERIFY(QFile::copy(at("a.png"), extracted));
        open({ extracted });
        bool told = false;
        whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
            told = true;
            box->accept();
        });
        part<QPushButton>("pbConvert")->click();
        QVERIFY(told && !part<ConvertStatus>("tab_4")->isRunning());
    }

    void findsThePlaceOfAZipFile()
    {
        open({ at("a.png") }, writeScript("<Negative/><Output archive='nowhere/all'/>"));
        bool told = false;
        whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
            told = true;
            box->accept();
        });
        part<QPushButton>("pbConvert")->click();
        QVERIFY(told && !part<ConvertStatus>("tab_4")->isRunning());

        part<QLineEdit>("leZIPFile")->setText("all");
        QSignalSpy finished(part<ConvertStatus>("tab_4"), &ConvertStatus::finished);
        part<QPushButton>("pbConvert")->click();
        QVERIFY(finished.wait(patienceMs));
        QVERIFY(QFile::exists(at("all.zip")));
    }

    void mayGoDuringARun()
    {
        open(manyFiles(), writeScript("<Negative/><Output filename='x##'/>"));
        part<QTabWidget>("tabWidget")->setCurrentIndex(1); // the preview works too
        part<QPushButton>("pbConvert")->click();
        QTRY_VERIFY(QFile::exists(at("x01.png")));
        window.reset();
        const int written = QDir(home->path()).count();
        QTest::qWait(50);
        QCOMPARE(int(QDir(home->path()).count()), written);
    }

    void aStoppedRunTellsHowFarItCame()
    {
        const QStringList files = manyFiles();
        open(files, writeScript("<Negative/><Output filename='x##'><Options clearItems='1'/></Output>"));
        QStringList titles;
        connect(window.get(), &DlgConvert::titleChangeRequest, [&](const QString &title) { titles.append(title); });
        auto *status = part<ConvertStatus>("tab_4");
        connect(status, &ConvertStatus::resultSaved, part<QPushButton>("pbStop"), &QPushButton::click);
        QSignalSpy finished(status, &ConvertStatus::finished);
        part<QPushButton>("pbConvert")->click();
        QVERIFY(finished.wait(patienceMs));
        const QString written = QString::number(QDir(home->path()).entryList({ "x*.png" }).size());
        QCOMPARE(titles.last(), "[Stopped, " + written + " of 300]");
        QVERIFY(part<QProgressBar>("pbLog")->value() < 100);
        QTest::qWait(150); // for late reports
        QCOMPARE(part<QLabel>("lFiles")->text(), "Stopped, " + written + " of 300");
        QCOMPARE(part<FileListWidget>("wFilelist")->fileNames(), files);
    }

    void takesDroppedFiles()
    {
        open();
        QMimeData data;
        data.setUrls({ QUrl::fromLocalFile(at("b.png")), QUrl::fromLocalFile(at("a.png")) });
        QDragEnterEvent enter({ 5, 5 }, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(window.get(), &enter);
        QVERIFY(enter.isAccepted());
        QDropEvent drop({ 5, 5 }, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QApplication::sendEvent(window.get(), &drop);
        QCOMPARE(part<FileListWidget>("wFilelist")->model()->rowCount(), 2);
        QCOMPARE(part<QTabWidget>("tabWidget")->currentIndex(), 0);
    }

    void keepsItsSettings()
    {
        open({ at("a.png") }, writeScript("<Mirror/><Desaturate active='false'/>"));
        const QString stepsBefore = steps();
        QCOMPARE(actions()->count(), 2);
        QCOMPARE(actions()->checkedCount(), 1);
        part<QComboBox>("cbOutput")->setCurrentIndex(2);
        part<QLineEdit>("leZIPFile")->setText("/x.zip");
        part<QCheckBox>("cbKeepMeta")->setChecked(false);
        part<QComboBox>("cbCase")->setCurrentIndex(3);
        window->saveSettings();
        open();
        QCOMPARE(steps(), stepsBefore);
        QCOMPARE(part<QComboBox>("cbOutput")->currentIndex(), 2);
        QCOMPARE(part<QLineEdit>("leZIPFile")->text(), "/x.zip");
        QVERIFY(!part<QCheckBox>("cbKeepMeta")->isChecked());
        QCOMPARE(part<QComboBox>("cbCase")->currentIndex(), 3);
        QCOMPARE(part<QComboBox>("cbScript")->itemText(0), "my.lbs");
        QCOMPARE(part<QComboBox>("cbScript")->currentIndex(), -1);
    }

    void outputSurvivesAScript()
    {
        open();
        auto *output = part<ConvertOutput>("tab_3");
        part<QComboBox>("cbOutput")->setCurrentIndex(1);
        part<QComboBox>("cbRecipient")->setCurrentText("ann@example.org");
        part<QCheckBox>("cbDelOrg")->setChecked(true);
        const ScriptOutput script = output->scriptOutput();
        open();
        output = part<ConvertOutput>("tab_3");
        output->setOutputParams(script);
        const ScriptOutput again = output->scriptOutput();
        const auto texts = [](const ProcessParams &params) {
            QStringList list;
            for (const ProcessParam &param : params.params)
                list.append(param.name + '=' + param.value.toString());
            return list;
        };
        QCOMPARE(texts(again.output), texts(script.output));
        QCOMPARE(texts(again.options), texts(script.options));
        QCOMPARE(again.output.value("email").toString(), "ann@example.org");
    }

    void unreadableScriptChangesNothing()
    {
        open({}, writeScript("<Mirror/>"));
        const QString stepsBefore = steps();
        QVERIFY(writeFile(at("bad.lbs"), "\x01\x02 no script"));
        auto *scripts = part<QComboBox>("cbScript");
        scripts->addItem("bad.lbs", at("bad.lbs"));
        const std::function<void()> attempts[] = { [&] { window->addFiles({}, at("bad.lbs")); },
            [&] {
                scripts->setCurrentText("bad.lbs");
                emit scripts->activated(scripts->currentIndex());
            } };
        for (const auto &attempt : attempts) {
            bool told = false;
            whenShown<QMessageBox>(window.get(), [&](QMessageBox *box) {
                told = true;
                box->accept();
            });
            attempt();
            QVERIFY(told);
            QCOMPARE(steps(), stepsBefore);
            QCOMPARE(scripts->currentText(), "my.lbs");
        }
    }

    void movesSteps()
    {
        open({}, writeScript("<Mirror/><Desaturate/><Mirror active='0'/>"));
        const QStringList before = steps().split(' ');
        QCOMPARE(before.size(), 3);
        QSignalSpy changed(actions(), &ConvertActionPanel::settingsChanged);
        actions()->moveItem(2, 0);
        QCOMPARE(steps(), (QStringList{ before[2], before[0], before[1] }.join(' ')));
        actions()->moveItem(0, -1);
        actions()->moveItem(2, 3);
        QCOMPARE(changed.size(), 1);
        emit part<QComboBox>("cbScript")->activated(0); // the same script again
        QCOMPARE(steps(), before.join(' '));
    }

    // The newest request wins, and a removed picture gives way to its neighbour.
    void previewFollowsFilesAndSteps()
    {
        open({ at("a.png"), at("b.png") });
        part<QTabWidget>("tabWidget")->setCurrentIndex(1);
        QTRY_COMPARE(shownSize(), QSize(40, 30));
        part<QToolButton>("tbLast")->click();
        QTRY_COMPARE(shownSize(), QSize(20, 24));
        window->addFiles({ at("a.png"), at("b.png") }, writeScript("<Mirror/>"));
        part<QTabWidget>("tabWidget")->setCurrentIndex(1);
        ItemModel *files = part<FileListWidget>("wFilelist")->model();
        files->removeFile(at("b.png"));
        QTRY_COMPARE(part<MyBitmapWidget>("wSrcView")->view()->imageSize(), QSize(40, 30));
        files->removeFile(at("a.png"));
        QTRY_VERIFY(!part<MyBitmapWidget>("wDstView")->view()->hasImage());
    }

    void newStepsSuitThePicture()
    {
        QVERIFY(quadrants(2400, 30).save(at("wide.png")));
        open({ at("wide.png") });
        part<QTabWidget>("tabWidget")->setCurrentIndex(1);
        QTRY_COMPARE(shownSize(), QSize(2400, 30));
        part<QToolButton>("tbAdd")->click();
        for (QAction *action : window->findChildren<QAction *>()) {
            if (action->text() == "Mosaic")
                action->trigger();
        }
        QCOMPARE(actions()->scriptEntries().value(0).params.integer("value"), 16);
    }

    void commandFile()
    {
        const auto script = [](const QString &format, const ProcessParams &options) {
            ScriptOutput output;
            output.output.add("format", format);
            output.formats = { { format.toLower(), options } };
            return output;
        };
        const ProcessParams options{ { { "quality", 90 }, { "progressive", true }, { "optimizeHuffman", false },
                                         { "interlaced", true }, { "compress", 5 } },
            {} };
        const struct {
            const char *format, *command;
        } cases[] = { { "", "morphlet " }, { "BMP", "morphlet " }, { "JPEG", "morphlet -out jpeg -q 90 -i " },
            { "PNG", "morphlet -out png -i " }, { "TIFF", "morphlet -out tiff -q 90 -c 8 " } };
        QStringList leftOut;
        for (const auto &c : cases)
            QCOMPARE(commandForMorphlet({}, script(c.format, options), {}, &leftOut), c.command);
        QCOMPARE(commandForMorphlet({}, {}, { "/a b.jpg", "/x\" & rm", "/y\nz" }, &leftOut), "morphlet \"/a b.jpg\" ");
        QCOMPARE(leftOut, QStringList({ "/x\" & rm", "/y\nz" }));
    }
};

TEST_CLASS(DlgConvertTest)
#include "dlgconvert_test.moc"
