// The editors on real files, from the selection to what ExifTool then finds.
#include "core/appsettings.h"
#include "core/unsavedwork.h"
#include "disk/sidefiles/descriptionfile.h"
#include "image/zovfileinfo.h"
#include "items/model/itemselectionmodel.h"
#include "items/model/selectionsource.h"
#include "items/operations/filewriters.h"
#include "metadata/iptc/iptcrecord.h"
#include "metadata/writing/metadatatarget.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "tests/support/fulldisk.h"
#include "tests/support/madefiles.h"
#include "tests/support/phototags.h"

#include "tools/metadata/fields/iptceditors.h"
#include "tools/metadata/fields/xmpeditors.h"
#include "tools/metadata/files/dlgcomment.h"
#include "tools/metadata/files/dlgeditgps.h"
#include "tools/metadata/files/dlgtimestamp.h"
#include "tools/metadata/files/dlgtransfer.h"
#include "tools/metadata/files/positiontext.h"
#include "tools/metadata/iptc/dlgiptc.h"
#include "tools/metadata/photostepper.h"
#include "tools/metadata/xmp/dlgeditxmp.h"
#include "tools/metadata/xmp/xmpjob.h"
#include "tools/metadata/xmp/xmptemplate.h"
#include "widgets/dlgmessage.h"

#include <QClipboard>
#include <QDateEdit>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QListView>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QtEndian>

using Button = QDialogButtonBox::StandardButton;

// The values that a photo has before an editor comes to it, different in each.
static const QStringList oldTags{ "-XMP-dc:Title=Title %1", "-XMP-dc:Subject=sea %1", "-XMP-dc:Subject=sand",
    "-XMP-xmp:Rating=%1", "-XMP-xmp:CreateDate=200%1:01:02 03:04:05", "-XMP-photoshop:Urgency=%1",
    "-XMP-xmpRights:Marked=True", "-IPTC:Headline=Old %1", "-IPTC:EditStatus=done", "-IPTC:City=Washington, D.C.",
    "-XMP-photoshop:City=Washington, D.C.", "-codedcharacterset=utf8" };

class MetadataEditorsTest : public ModelTestBase {
    Q_OBJECT

    void makePhotos(int count)
    {
        for (int i = 1; i <= count; ++i) {
            const QString name = QString("%1.jpg").arg(i);
            makePicture(name, 32, 16);
            QStringList tags = oldTags;
            for (QString &tag : tags)
                tag.replace("%1", QString::number(i));
            ExifTool::instance()->writeTags(folder + name, tags, false, false);
            QVERIFY(ExifTool::instance()->succeeded());
        }
    }

    // `edit` may press the buttons of the open dialog; it is closed afterwards.
    template <class Editor>
    bool run(const QVector<int> &rows, const std::function<void(Editor *)> &edit)
    {
        const auto model = opened();
        ItemSelectionModel selection(model.get());
        for (int row : rows)
            selection.select(model->index(row), QItemSelectionModel::Select | QItemSelectionModel::Rows);
        QObject user;
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            messages.append(box->text());
            box->button(box->standardButtons() & QMessageBox::Yes ? answer : QMessageBox::Ok)->click();
        });
        testing::whenShown<Editor>(&user, [&](Editor *dialog) {
            QCoreApplication::processEvents(); // the first photo's values
            edit(dialog);
            if (dialog->isVisible())
                dialog->reject();
        });
        return Editor().execForSelection(SelectionSource(&selection));
    }

    static void press(QDialog *dialog, Button which)
    {
        dialog->findChild<QDialogButtonBox *>()->button(which)->click();
    }

    // "-" what is gone, "+" what has come
    static QString changes(const QSet<QString> &before, const QString &path)
    {
        const QSet<QString> after = testing::tagsOf(path);
        QStringList lines;
        for (const QString &tag : before - after)
            lines.append('-' + tag);
        for (const QString &tag : after - before)
            lines.append('+' + tag);
        lines.sort();
        return lines.filter(QRegularExpression("^(?!.*(ModifyDate|InstanceID|LastWritten))")).join('\n');
    }

    QStringList messages;
    QMessageBox::StandardButton answer = QMessageBox::Yes;

    // For the first file
    bool typeDateTaken(const QDate &date, const QTime &time)
    {
        return run<DlgTimestamp>({ 0 }, [=](DlgTimestamp *dialog) {
            dialog->findChild<QRadioButton *>("rbSpecific")->setChecked(true);
            dialog->findChild<QDateEdit *>("deSpecific")->setDate(date);
            dialog->findChild<QTimeEdit *>("teSpecific")->setTime(time);
            dialog->findChild<QCheckBox *>("cbExifTaken")->setChecked(true);
            dialog->findChild<QPushButton *>("pbWrite")->click();
        });
    }

private slots:
    void init()
    {
        if (!ExifTool::isInstalled())
            QSKIP("ExifTool is not installed");
        reset();
        messages.clear();
        answer = QMessageBox::Yes;
        for (const char *group : { "Iptc", "XMP", "Timestamp" })
            AppSettings::instance()->settings().remove(group);
    }

    void xmpWriteChangesOneField()
    {
        makePhotos(2);
        const QSet<QString> first = testing::tagsOf(folder + "1.jpg"), second = testing::tagsOf(folder + "2.jpg");
        QVERIFY(run<DlgEditXMP>({ 0 }, [](DlgEditXMP *dialog) {
            dialog->findChild<XmpEditBase *>("wCredit")->setText("Łódź {a} \"東京\"");
            press(dialog, Button::Save);
        }));
        QCOMPARE(changes(first, folder + "1.jpg"),
            "+[IPTC] Credit : Łódź {a} \"東京\"\n+[XMP-photoshop] Credit : Łódź {a} \"東京\"");
        QCOMPARE(changes(second, folder + "2.jpg"), "");
    }

    void xmpWriteToAllFilesAddsToEach()
    {
        makePhotos(5);
        QVector<QSet<QString>> before;
        for (int i = 1; i <= 5; ++i)
            before.append(testing::tagsOf(folder + QString("%1.jpg").arg(i)));
        QVERIFY(run<DlgEditXMP>({ 0, 1, 2, 3, 4 }, [](DlgEditXMP *dialog) {
            dialog->findChild<XmpEditBase *>("wCopyrightNotice")->setText("© {Filename}");
            press(dialog, Button::SaveAll);
        }));
        for (int i = 1; i <= 5; ++i) {
            QCOMPARE(changes(before[i - 1], folder + QString("%1.jpg").arg(i)),
                QString("+[IPTC] CopyrightNotice : © %1\n+[XMP-dc] Rights : © %1").arg(i));
        }
        QCOMPARE(messages.filter("ALL files").size(), 1);
    }

    void iptcWriteChangesOneField()
    {
        makePhotos(2);
        const QSet<QString> first = testing::tagsOf(folder + "1.jpg"), second = testing::tagsOf(folder + "2.jpg");
        QVERIFY(run<DlgIptc>({ 0 }, [](DlgIptc *dialog) {
            dialog->findChild<IptcEditBase *>("wCredits")->setText("Łódź {a} \"東京\"");
            press(dialog, Button::Save);
        }));
        QCOMPARE(changes(first, folder + "1.jpg"),
            "+[IPTC] Credit : Łódź {a} \"東京\"\n+[XMP-photoshop] Credit : Łódź {a} \"東京\"");
        QCOMPARE(changes(second, folder + "2.jpg"), "");
    }

    // Other programs change a text in XMP alone, or in the IPTC data alone, which a digest tells. Whoever corrects what
    // he sees then has it in both.
    void iptcEditorGoesOnFromTheNewerText()
    {
        const QString longTitle = QString("Harbour ").repeated(12) + "at dawn", cut = longTitle.left(64);
        const QStringList digests{ "-IPTCDigest=new", "-IPTCDigest=00000000000000000000000000000001", "-IPTCDigest=" };
        const auto texts = [this] {
            const QByteArray reply = ExifTool::instance()->run(
                folder + "1.jpg", { "-f", "-s3", "-IPTC:Caption-Abstract", "-XMP:Description" });
            return QString::fromUtf8(reply.trimmed().replace('\n', '|'));
        };
        const struct {
            QString iptc, xmp;
            int digest;
            QString shown, typed, written;
        } cases[] = {
            { "old", "new", 2, "new", "newer", "newer|newer" },
            { "old", "new", 0, "new", "newer", "newer|newer" },
            { "new", "old", 1, "new", "newer", "newer|newer" },
            { "old", "new", 2, "new", "old", "old|old" },
            { "", "new", 2, "new", "", "-|-" },
            { cut, longTitle, 2, longTitle, longTitle + '!', longTitle + "!|" + longTitle + '!' },
        };
        for (const auto &c : cases) {
            makePhotos(1);
            ExifTool::instance()->writeTags(folder + "1.jpg",
                { "-IPTC:Caption-Abstract=" + c.iptc, "-XMP:Description=" + c.xmp, "-XMP:City=Rome" }, false, false);
            ExifTool::instance()->writeTags(folder + "1.jpg", { digests[c.digest] }, false, false);
            const QString before = texts();
            const auto type = [&](const char *field, const QString &text) {
                return run<DlgIptc>({ 0 }, [&](DlgIptc *dialog) {
                    QCOMPARE(dialog->findChild<IptcEditBase *>("wCaption")->text(), c.shown);
                    dialog->findChild<IptcEditBase *>(field)->setText(text);
                    press(dialog, Button::Save);
                });
            };
            QVERIFY(type("wCredits", "me")); // which leaves the others, and what is known of them
            QCOMPARE(texts(), before);
            QVERIFY(type("wCaption", c.typed));
            QCOMPARE(texts(), c.written);
        }
    }

    void iptcChangesReachTheSidecar()
    {
        makePhotos(1);
        const QScopedValueRollback<bool> sidecars(MyThumbSettings::instance()->metadataOptions.updateSidecar, true);
        QVERIFY(testing::writeFile(folder + "1.xmp",
            "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
            "<rdf:Description xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' photoshop:City='Newer' "
            "photoshop:Credit='Old' photoshop:History='kept'/></rdf:RDF></x:xmpmeta>"));
        for (int mode : { IptcOnly, IptcAndXmp, XmpOnly }) {
            QVERIFY(run<DlgIptc>({ 0 }, [=](DlgIptc *dialog) {
                dialog->findChild<QComboBox *>("cbMode")->setCurrentIndex(mode);
                dialog->findChild<IptcEditBase *>("wCredits")->setText(QString("Credit %1").arg(mode));
                dialog->findChild<IptcEditBase *>("wKeywords")->setText(QString("key %1").arg(mode));
                press(dialog, Button::Save);
            }));
            const QByteArray credit = mode == IptcOnly ? "Old" : "Credit " + QByteArray::number(mode);
            const QByteArrayList tags{ "-s3", "-XMP:City", "-XMP:Credit", "-XMP:Headline", "-XMP:History",
                "-XMP:Subject" };
            // The first ones would hide those that the photo has.
            const QByteArray all = "sea 1, sand, key 0, key 1";
            const QByteArray keywords = mode == IptcOnly ? "" : mode == IptcAndXmp ? all + '\n' : all + ", key 2\n";
            QCOMPARE(ExifTool::instance()->run(folder + "1.xmp", tags), "Newer\n" + credit + "\nkept\n" + keywords);
        }
    }

    void iptcWriteToAllFilesAddsToEach()
    {
        makePhotos(5);
        QVector<QSet<QString>> before;
        for (int i = 1; i <= 5; ++i)
            before.append(testing::tagsOf(folder + QString("%1.jpg").arg(i)));
        QVERIFY(run<DlgIptc>({ 0, 1, 2, 3, 4 }, [](DlgIptc *dialog) {
            dialog->findChild<IptcEditBase *>("wCopyright")->setText("© {Filename}");
            press(dialog, Button::SaveAll);
        }));
        for (int i = 1; i <= 5; ++i) {
            QCOMPARE(changes(before[i - 1], folder + QString("%1.jpg").arg(i)),
                QString("+[IPTC] CopyrightNotice : © %1\n+[XMP-dc] Rights : © %1").arg(i));
        }
    }

    void closeKeepsWhatWasTypedAfterAWrite()
    {
        makePhotos(2);
        run<DlgIptc>({ 0, 1 }, [](DlgIptc *dialog) {
            dialog->findChild<IptcEditBase *>("wCopyright")->setText("me");
            press(dialog, Button::SaveAll);
            dialog->findChild<IptcEditBase *>("wCredits")->setText("you");
            press(dialog, Button::Cancel);
        });
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "IPTC:Credit"), "you");
        run<DlgIptc>({ 0 }, [](DlgIptc *dialog) {
            dialog->findChild<IptcEditBase *>("wCredits")->setText("nobody");
            press(dialog, Button::Cancel);
        });
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "IPTC:Credit"), "you");
    }

    // As the window's close button does, and a logout.
    void closingTheWindowAsksAboutWhatWasTypedAlone()
    {
        makePhotos(2);
        // "Don't ask again" is for the way from photo to photo.
        const QScopedValueRollback<uint> remembered(
            AppSettings::instance()->showAgain, uint(DlgMessage::SaveIptcChanges));
        for (const QVector<int> &rows : { QVector<int>{ 0 }, QVector<int>{ 0, 1 } }) {
            messages.clear();
            const auto look = [](QDialog *dialog) {
                QVERIFY(!UnsavedWork::exists());
                QVERIFY(dialog->close());
            };
            run<DlgIptc>(rows, look);
            run<DlgEditXMP>(rows, look);
            QCOMPARE(messages, QStringList());
            for (const auto choice : { QMessageBox::Cancel, QMessageBox::No, QMessageBox::Yes }) {
                answer = choice;
                run<DlgIptc>(rows, [=](DlgIptc *dialog) {
                    dialog->findChild<IptcEditBase *>("wCredits")->setText(QString::number(choice));
                    QVERIFY(UnsavedWork::exists());
                    QCOMPARE(dialog->close(), choice != QMessageBox::Cancel);
                });
                const bool isWritten = choice == QMessageBox::Yes;
                for (int row : rows) {
                    const QString photo = folder + QString("%1.jpg").arg(row + 1);
                    QCOMPARE(
                        ExifTool::instance()->tagValue(photo, "IPTC:Credit") == QString::number(choice), isWritten);
                }
            }
            QCOMPARE(messages.size(), 3);
            QCOMPARE(messages.filter("ALL files").size(), rows.size() > 1 ? 3 : 0);
        }
        // Who has written to the shown photo alone means it again.
        run<DlgIptc>({ 0, 1 }, [](DlgIptc *dialog) {
            press(dialog, Button::Save);
            dialog->findChild<IptcEditBase *>("wCredits")->setText("one");
            QVERIFY(dialog->close());
        });
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "IPTC:Credit"), "one");
        QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "IPTC:Credit"), QString::number(QMessageBox::Yes));
    }

    // Else the fields of several photos would begin with the first one's texts, and could write them to all.
    void onlyTheUserUnticksDontLoadFieldValues()
    {
        makePhotos(2);
        const QScopedValueRollback declines(answer, QMessageBox::No);
        for (bool ticked : { true, false, true }) {
            testing::whenShown<DlgIptc>(this, [](DlgIptc *dialog) { dialog->reject(); });
            DlgIptc().execForImage(folder + "1.jpg", Bitmap(8, 8, ZOV_RGB), ZovFileInfo(), nullptr, {});
            run<DlgIptc>({ 0, 1 }, [=](DlgIptc *dialog) {
                QCOMPARE(dialog->findChild<IptcEditBase *>("wHeadline")->text(), ticked ? "" : "Old 1");
                press(dialog, Button::SaveAll);
                QCOMPARE(messages.last().contains("of \"1.jpg\""), !ticked);
                dialog->findChild<QCheckBox *>("cbClearFields")->click();
            });
        }
    }

    // With several files the editors open empty. A keyword typed there joins those that nobody has seen.
    void unseenValuesStay()
    {
        const auto addKeyword = [](QDialog *dialog) {
            if (auto *list = dialog->findChild<XmpListBox *>("wKeywords"))
                list->appendItem("Oslo");
            else
                dialog->findChild<IptcEditBase *>("wKeywords")->setText("Oslo");
        };
        for (Button button : { Button::Save, Button::SaveAll }) {
            for (bool xmp : { false, true }) {
                makePhotos(2);
                const QSet<QString> before = testing::tagsOf(folder + "1.jpg");
                const auto edit = [&](QDialog *dialog) {
                    if (button == Button::Save) { // which is forgotten by the next time
                        for (const char *box : { "cbAdd", "cbKeep" })
                            dialog->findChild<QCheckBox *>(box)->setChecked(false);
                    }
                    addKeyword(dialog);
                    press(dialog, button);
                    press(dialog, button);
                };
                xmp ? run<DlgEditXMP>({ 0, 1 }, edit) : run<DlgIptc>({ 0, 1 }, edit);
                const QStringList subjects
                    = ExifTool::instance()->tagValue(folder + "1.jpg", "XMP:Subject").split(", ");
                QCOMPARE(QSet<QString>(subjects.begin(), subjects.end()), QSet<QString>({ "sea 1", "sand", "Oslo" }));
                const QStringList changed = changes(before, folder + "1.jpg").split('\n');
                QVERIFY2(
                    changed.filter(QRegularExpression("Subject|Keywords")) == changed, qPrintable(changed.join('\n')));
            }
        }
    }

    // Both get the new text, and nothing from each other.
    void sidecarDoesNotReplaceThePacketOfTheFile()
    {
        for (bool xmp : { false, true }) {
            for (Button button : { Button::Save, Button::SaveAll }) {
                makePhotos(2);
                const QByteArray sidecar = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF"
                                           " xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description"
                                           " rdf:about='' xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/'"
                                           " photoshop:State='Ohio'/></rdf:RDF></x:xmpmeta>";
                QVERIFY(testing::writeFile(folder + "1.xmp", sidecar));
                const QSet<QString> before = testing::tagsOf(folder + "1.jpg"),
                                    beside = testing::tagsOf(folder + "1.xmp");
                const auto edit = [&](QDialog *dialog) {
                    dialog->findChild<FieldEditor *>(xmp ? "wCredit" : "wCredits")->setText("me");
                    press(dialog, button);
                };
                xmp ? run<DlgEditXMP>({ 0, 2 }, edit) : run<DlgIptc>({ 0, 2 }, edit);
                QCOMPARE(changes(before, folder + "1.jpg"), "+[IPTC] Credit : me\n+[XMP-photoshop] Credit : me");
                QCOMPARE(changes(beside, folder + "1.xmp"), "+[XMP-photoshop] Credit : me");
                QVERIFY(QFile::remove(folder + "1.xmp"));
            }
        }
    }

    void keywordsOfATextFile()
    {
        makePhotos(1);
        const QString list = AppSettings::instance()->userDataFolder() + "keywords.txt";
        QVERIFY(testing::writeFile(list, "--Colours\nred, green\nblue\n"));
        AppSettings::instance()->settings().setValue("Iptc/textFile", list);
        AppSettings::instance()->settings().setValue("Iptc/keywordList", 2);
        run<DlgIptc>({ 0 }, [](DlgIptc *dialog) {
            auto *lines = dialog->findChild<QListView *>("lwFile");
            auto *keywords = dialog->findChild<IptcEditBase *>("wKeywords");
            lines->selectAll();
            dialog->findChild<QToolButton *>("pbInsert")->click();
            QCOMPARE(keywords->text(), "red;green;blue");
            emit lines->doubleClicked(lines->model()->index(0, 0));
            QCOMPARE(keywords->text(), "red;green;blue;--Colours");
        });
    }

    void pictureWithoutAWritableFileIsChangedInMemory()
    {
        for (const char *name : { "a.jpg", "b.nef", "a.gif" })
            QVERIFY(testing::writeFile(folder + name, "x"));
        for (const char *name : { "a.jpg", "b.nef", "a.gif", "a.zip/a.jpg" }) {
            Bitmap picture = Bitmap::fromImage(QImage(8, 8, QImage::Format_RGB32));
            bool memoryOnly = false;
            MetadataEdits::Change change;
            testing::whenShown<DlgIptc>(this, [&](DlgIptc *dialog) {
                QCoreApplication::processEvents();
                const auto *write = dialog->findChild<QDialogButtonBox *>()->button(Button::Save);
                QCOMPARE(write->isEnabled(), QStringList({ "a.jpg", "b.nef" }).contains(name));
                dialog->findChild<IptcEditBase *>("wCredits")->setText("me");
                press(dialog, Button::Open);
            });
            DlgIptc().execForImage(folder + name, picture, ZovFileInfo(), nullptr,
                [&](const MetadataEdits::Change &taken, bool inMemoryOnly) {
                    change = taken;
                    memoryOnly = inMemoryOnly;
                });
            QVERIFY(memoryOnly && change);
            EditedMetadata changed;
            QVERIFY(change(&changed.blocks));
            QCOMPARE(iptcDatasetText(changed.blocks, 110), "me");
        }
    }

    void translationsStay()
    {
        for (bool xmp : { false, true }) {
            makePhotos(1);
            ExifTool::instance()->writeTags(folder + "1.jpg",
                { "-IPTC:ObjectName=Sea", "-XMP-dc:Title=Sea", "-XMP-dc:Title-en-US=Sea", "-XMP-dc:Title-de-DE=Meer" },
                false, false);
            const QSet<QString> before = testing::tagsOf(folder + "1.jpg");
            const auto edit = [&](QDialog *dialog) {
                dialog->findChild<FieldEditor *>(xmp ? "wDocumentTitle" : "wObjectName")->setText("Lake");
                press(dialog, Button::Save);
            };
            xmp ? run<DlgEditXMP>({ 0 }, edit) : run<DlgIptc>({ 0 }, edit);
            QCOMPARE(changes(before, folder + "1.jpg"),
                "+[IPTC] ObjectName : Lake\n+[XMP-dc] Title : Lake\n+[XMP-dc] Title-en-US : Lake\n"
                "-[IPTC] ObjectName : Sea\n-[XMP-dc] Title : Sea\n-[XMP-dc] Title-en-US : Sea");
        }
    }

    void keywordsOfOtherProgramsStay()
    {
        makePhotos(1);
        const QSet<QString> before = testing::tagsOf(folder + "1.jpg");
        QVERIFY(run<DlgEditXMP>({ 0 }, [this](DlgEditXMP *dialog) {
            dialog->findChild<XmpListBox *>("wKeywords")->appendItem("Places|Oslo");
            ExifTool::instance()->writeTags(folder + "1.jpg", { "-XMP-dc:Subject+=late" }, false, false);
            press(dialog, Button::Save);
        }));
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "XMP:Subject"), "sea 1, sand, late, Oslo");
        QVERIFY(changes(before, folder + "1.jpg").contains("HierarchicalSubject : Places|Oslo"));
    }

    // One photo after another: a change is written when the user says so, and the values are those of each photo.
    void steppingAsksAboutChanges()
    {
        makePhotos(2);
        AppSettings::instance()->settings().setValue("XMP/clearAlways", false);
        run<DlgEditXMP>({ 0, 1 }, [](DlgEditXMP *dialog) {
            auto *title = dialog->findChild<XmpEditBase *>("wDocumentTitle");
            QCOMPARE(title->value(), "Title 1");
            title->setText("New");
            dialog->findChild<QToolButton *>("tbNext")->click();
            QCOMPARE(title->value(), "Title 2");
            QVERIFY(!UnsavedWork::exists());
            title->setText("Newer");
            QVERIFY(UnsavedWork::exists()); // "Close" asks, and so must a logout
        });
        QCOMPARE(messages.size(), 2);
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "XMP:Title"), "New");
        QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "XMP:Title"), "Newer");
    }

    // One keyword that nobody has entered by Return, and a field that was emptied
    void eachPhotoGetsWhatItsFieldsShow()
    {
        for (const char *group : { "Iptc", "XMP", "Timestamp" })
            AppSettings::instance()->settings().setValue(QString(group) + "/clearAlways", false);
        for (bool xmp : { false, true }) {
            makePhotos(2);
            messages.clear();
            const auto edit = [&](QDialog *dialog) {
                auto *line = dialog->findChild<QWidget *>("wKeywords")->findChild<QLineEdit *>();
                QTest::keyClicks(line, "Oslo");
                dialog->findChild<QToolButton *>("tbNext")->click();
                dialog->findChild<FieldEditor *>("wCity")->clear();
                press(dialog, Button::Save);
            };
            xmp ? run<DlgEditXMP>({ 0, 1 }, edit) : run<DlgIptc>({ 0, 1 }, edit);
            QCOMPARE(messages.filter("save your changes").size(), 1);
            QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "XMP:Subject"), "sea 1, sand, Oslo");
            QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "XMP:Subject"), "sea 2, sand");
            QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "IPTC:City"), "Washington, D.C.");
            QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "IPTC:City"), "");
        }
    }

    // Values that no list or date field can show stay as they are.
    void iptcKeepsWhatItCannotShow()
    {
        makePhotos(1);
        const QStringList odd{ "-IPTC:Urgency#=9", "-IPTC:ObjectCycle#=p", "-IPTC:Country-PrimaryLocationCode=IR",
            "-IPTC:Category=ABC", "-IPTC:DateCreated=2021:02:03", "-IPTC:TimeCreated=10:11:12+01:00",
            "-IPTC:ReleaseDate=2020:00:00" };
        ExifTool::instance()->writeTags(folder + "1.jpg", odd, false, false);
        const QSet<QString> before = testing::tagsOf(folder + "1.jpg");
        QVERIFY(run<DlgIptc>({ 0 }, [](DlgIptc *dialog) {
            dialog->findChild<QComboBox *>("cbMode")->setCurrentIndex(IptcOnly);
            dialog->findChild<QDateEdit *>("deCreate")->setDate({ 2022, 3, 4 });
            press(dialog, Button::Save);
        }));
        QCOMPARE(
            changes(before, folder + "1.jpg"), "+[IPTC] DateCreated : 2022:03:04\n-[IPTC] DateCreated : 2021:02:03");
    }

    void iptcReadsTypedDates()
    {
        makePhotos(1);
        const struct {
            const char *typed, *date;
        } cases[] = {
            { "24.12.1930", "1930:12:24" },
            { "19301224", "1930:12:24" },
            { "1930", "1930:00:00" },
            { "Christmas", "1930:00:00" },
        };
        for (const auto &c : cases) {
            run<DlgIptc>({ 0 }, [&](DlgIptc *dialog) {
                dialog->findChild<QRadioButton *>("rbCreate3")->click();
                auto *field = dialog->findChild<QLineEdit *>("leCreate");
                field->selectAll();
                QTest::keyClicks(field, c.typed);
                press(dialog, Button::Save);
            });
            QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "IPTC:DateCreated"), c.date);
        }
        QCOMPARE(messages.size(), 1);
        QVERIFY(messages[0].contains("Christmas"));
    }

    void failuresNameTheFiles()
    {
        makePhotos(3);
        QVERIFY(testing::writeFile(folder + "2.jpg", "no picture"));
        for (bool xmp : { false, true }) {
            messages.clear();
            const auto edit = [](QDialog *dialog) {
                dialog->findChild<FieldEditor *>(dialog->inherits("DlgIptc") ? "wCredits" : "wCredit")->setText("me");
                press(dialog, Button::SaveAll);
                QVERIFY(!dialog->close());
            };
            xmp ? run<DlgEditXMP>({ 0, 1, 2 }, edit) : run<DlgIptc>({ 0, 1, 2 }, edit);
            const QString error = messages.filter("2.jpg").value(0);
            QVERIFY(!error.isEmpty() && !error.contains("1.jpg") && !error.contains("3.jpg"));
            QCOMPARE(ExifTool::instance()->tagValue(folder + "3.jpg", "XMP:Credit"), "me");
        }
    }

    void textsForPhotosThatHaveGoneStay()
    {
        makePhotos(2);
        run<DlgIptc>({ 0, 1 }, [this](DlgIptc *dialog) {
            dialog->findChild<IptcEditBase *>("wCredits")->setText("me");
            QVERIFY(QFile::remove(folder + "1.jpg") && QFile::remove(folder + "2.jpg"));
            QTRY_VERIFY(dialog->findChild<PhotoStepper *>()->files().rows().isEmpty());
            QVERIFY(!dialog->close());
        });
        QCOMPARE(messages.filter("no longer there").size(), 1);
    }

    void positions()
    {
        const struct {
            double degrees;
            const char *letters, *text;
        } cases[] = {
            { -48.8566, "NS", "S48°51'23.76\"" },
            { 2.3522, "EW", "E2°21'7.92\"" },
            { 12.9999999, "NS", "N13°0'0.00\"" },
            { 0, "EW", "E0°0'0.00\"" },
        };
        for (const auto &c : cases) {
            QCOMPARE(sexagesimalText(c.degrees, c.letters), c.text);
            QVERIFY(qAbs(degreesOf(c.text, c.letters).value() - c.degrees) < 1e-5);
        }
        const struct {
            const char *text;
            double latitude, longitude;
        } copied[] = {
            { "48°51'23.8\"N 2°17'40.2\"E", 48.8566111, 2.2945 },
            { "48° 51′ 24″ N, 2° 21′ 7″ W", 48.8566667, -2.3519444 },
            { "S48°51.396' E2°", -48.8566, 2 },
            { "48.8566, 2.3522", 48.8566, 2.3522 },
            { "48,8566 -2,3522", 48.8566, -2.3522 },
            { "48.8566° N, 2.3522° E", 48.8566, 2.3522 },
            { "geo:48.85,2.35;u=20?z=17", 48.85, 2.35 },
            { "N48 51.4 E2 17.6", 48.8566667, 2.2933333 },
            { "48 51 24 N 2 21 7 W", 48.8566667, -2.3519444 },
            { "48 deg 51' 24.00\" N, 2 deg 21' 7.00\" W", 48.8566667, -2.3519444 },
        };
        for (const auto &c : copied) {
            const auto position = positionOf(c.text);
            QVERIFY2(position && !position->altitude, c.text);
            QVERIFY2(qAbs(position->latitude - c.latitude) < 1e-6, c.text);
            QVERIFY2(qAbs(position->longitude - c.longitude) < 1e-6, c.text);
        }
        for (const char *text : { "", "48.8566", "Paris, France", "48.8566, 200", "95, 2", "48°61'N 2°E", "1.2.3 4" })
            QVERIFY2(!positionOf(text), text);

        makePhotos(2);
        QVERIFY(run<DlgEditGps>({ 0, 1 }, [](DlgEditGps *dialog) {
            QVERIFY(dialog->findChild<QLineEdit *>("leLatitude")->text().isEmpty());
            for (const char *text : { "Paris", "-31.5, 35.25" }) {
                QApplication::clipboard()->setText(text);
                dialog->findChild<QToolButton *>("tbPaste")->click();
            }
            dialog->findChild<QDoubleSpinBox *>("sbAltitude")->setValue(-430);
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        for (const char *name : { "1.jpg", "2.jpg" }) {
            const QByteArray reply
                = ExifTool::instance()->run(folder + name, { "-n", "-s3", "-GPSPosition", "-GPSAltitude" });
            QCOMPARE(reply.simplified(), "-31.5 35.25 -430");
        }

        // The backups, which were selected with all others, stay as they are.
        QVERIFY(QFile::exists(folder + "1.jpg_original"));
        QVERIFY(run<DlgEditGps>({ 0, 1, 2, 3 }, [](DlgEditGps *dialog) {
            dialog->findChild<QDoubleSpinBox *>("sbLatitude")->setValue(44);
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg_original", "GPSLatitude"), "");
        QVERIFY(ExifTool::instance()->tagValue(folder + "2.jpg", "GPSLatitude").startsWith("44"));
        const QDateTime before = QFileInfo(folder + "1.jpg_original").lastModified();
        QVERIFY(run<DlgTimestamp>({ 0, 1, 2, 3 }, [](DlgTimestamp *dialog) {
            dialog->findChild<QRadioButton *>("rbSpecific")->setChecked(true);
            dialog->findChild<QDateEdit *>("deSpecific")->setDate({ 2001, 2, 3 });
            dialog->findChild<QCheckBox *>("cbModify")->setChecked(true);
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        QCOMPARE(QFileInfo(folder + "1.jpg_original").lastModified(), before);
        QCOMPARE(QFileInfo(folder + "2.jpg").lastModified().date(), QDate(2001, 2, 3));
    }

    void writeAllAsksAboutAPositionThatNobodyTyped()
    {
        makePhotos(2);
        const struct {
            QMessageBox::StandardButton answer;
            const char *pasted;
            int questions;
            const char *positionOfOther;
        } cases[] = {
            { QMessageBox::No, "", 1, "50 10 120" },
            { QMessageBox::No, "44 2", 1, "50 10 120" },
            { QMessageBox::No, "44 4", 0, "44 4 120" },
            { QMessageBox::Yes, "", 1, "48 2 35" },
        };
        for (const auto &c : cases) {
            QCOMPARE(writePosition(folder + "1.jpg", { 48, 2, 35 }), Written::Metadata);
            QCOMPARE(writePosition(folder + "2.jpg", { 50, 10, 120 }), Written::Metadata);
            answer = c.answer;
            messages.clear();
            run<DlgEditGps>({ 0, 1 }, [&](DlgEditGps *dialog) {
                QApplication::clipboard()->setText(c.pasted);
                if (*c.pasted)
                    dialog->findChild<QToolButton *>("tbPaste")->click();
                dialog->findChild<QPushButton *>("pbWriteAll")->click();
            });
            QCOMPARE(messages.size(), c.questions);
            const QByteArray reply
                = ExifTool::instance()->run(folder + "2.jpg", { "-n", "-s3", "-GPSPosition", "-GPSAltitude" });
            QCOMPARE(reply.simplified(), c.positionOfOther);
        }
    }

    void aFormatWithoutPlaceForAPositionIsNamed()
    {
        // One black pixel
        QVERIFY(testing::writeFile(folder + "1.gif",
            QByteArray::fromHex("474946383961 01000100 800000 000000ffffff 2c00000000010001000002024401003b")));
        messages.clear();
        run<DlgEditGps>({ 0 }, [](DlgEditGps *dialog) {
            dialog->findChild<QDoubleSpinBox *>("sbLatitude")->setValue(44);
            dialog->findChild<QDoubleSpinBox *>("sbLongitude")->setValue(4);
            dialog->findChild<QPushButton *>("pbWrite")->click();
        });
        QCOMPARE(messages.size(), 1);
        QVERIFY2(messages[0].contains("no place") && messages[0].contains("1.gif"), qPrintable(messages[0]));
    }

    void anAngleThatStaysIsNotRounded()
    {
        makePhotos(1);
        ExifTool::instance()->writeTags(folder + "1.jpg",
            { "-GPSLatitude=43.46744833", "-GPSLongitude=11.88512667", "-GPSLatitudeRef=N", "-GPSLongitudeRef=E" },
            false, false);
        QVERIFY(run<DlgEditGps>({ 0 }, [](DlgEditGps *dialog) {
            dialog->findChild<QDoubleSpinBox *>("sbLatitude")->setValue(44);
            dialog->findChild<QPushButton *>("pbWrite")->click();
        }));
        QCOMPARE(ExifTool::instance()->run(folder + "1.jpg", { "-n", "-s3", "-GPSPosition", "-GPSAltitude" }).left(13),
            "44 11.8851266");
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "GPSAltitude"), "");
    }

    // Only where a file repeats them there
    void xmpFollowsPositionAndDate()
    {
        makePhotos(2);
        const QScopedValueRollback<bool> withoutBackup(AppSettings::instance()->lotherBackup, false);
        ExifTool::instance()->writeTags(folder + "1.jpg",
            { "-XMP-exif:GPSLatitude=10", "-XMP-exif:GPSLongitude=20",
                "-XMP-exif:DateTimeOriginal=2020:03:29 01:30:00" },
            false, false);
        for (const char *name : { "1.jpg", "2.jpg" })
            ExifTool::instance()->writeTags(
                folder + name, { "-EXIF:DateTimeOriginal=2020:03:29 01:30:00" }, false, false);
        const QScopedValueRollback<bool> sidecars(MyThumbSettings::instance()->metadataOptions.updateSidecar, true);
        QVERIFY(testing::writeFile(folder + "2.xmp",
            "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
            "<rdf:Description xmlns:exif='http://ns.adobe.com/exif/1.0/' exif:GPSLatitude='10,0.0N' "
            "exif:GPSLongitude='20,0.0E' exif:DateTimeOriginal='2020-03-29T01:30:00'/></rdf:RDF></x:xmpmeta>"));
        QVERIFY(run<DlgEditGps>({ 0, 1 }, [](DlgEditGps *dialog) {
            QApplication::clipboard()->setText("-31.5 -35.25 -430");
            dialog->findChild<QToolButton *>("tbPaste")->click();
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        QVERIFY(run<DlgTimestamp>({ 0, 1 }, [](DlgTimestamp *dialog) {
            dialog->findChild<QRadioButton *>("rbSpecific")->setChecked(true);
            dialog->findChild<QDateEdit *>("deSpecific")->setDate({ 2021, 2, 3 });
            dialog->findChild<QCheckBox *>("cbExifTaken")->setChecked(true);
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        const QByteArrayList tags{ "-n", "-s3", "-XMP-exif:GPSLatitude", "-XMP-exif:GPSLongitude",
            "-XMP-exif:GPSAltitude", "-XMP-exif:GPSAltitudeRef", "-XMP-exif:DateTimeOriginal" };
        QCOMPARE(
            ExifTool::instance()->run(folder + "1.jpg", tags).simplified(), "-31.5 -35.25 430 1 2021:02:03 00:00:00");
        QCOMPARE(ExifTool::instance()->run(folder + "2.jpg", tags).simplified(), "");
        QCOMPARE(ExifTool::instance()->run(folder + "2.xmp", tags).simplified(), "-31.5 -35.25 2021:02:03 00:00:00");
        QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "DateTimeOriginal"), "2021:02:03 00:00:00");
    }

    void newDates()
    {
        FileDates dates;
        dates[TimestampParams::ExifTaken] = { QDate(2020, 3, 29), QTime(1, 30), Qt::UTC };
        TimestampParams params;
        params.mode = TimestampParams::DateOfFile;
        params.source = TimestampParams::ExifTaken;
        const struct {
            int daySign, days, timeSign;
            QTime time;
            int increment, position;
            const char *result;
        } cases[] = {
            { TimestampParams::Add, 0, TimestampParams::Add, { 1, 0 }, 0, 0, "2020-03-29T02:30:00Z" },
            { TimestampParams::Subtract, 29, TimestampParams::Add, { 0, 10 }, 60, 2, "2020-02-29T01:42:00Z" },
            { TimestampParams::NoShift, 5, TimestampParams::Subtract, { 1, 30, 1 }, 0, 9, "2020-03-28T23:59:59Z" },
        };
        for (const auto &c : cases) {
            params.daySign = c.daySign;
            params.days = c.days;
            params.timeSign = c.timeSign;
            params.shiftTime = c.time;
            params.increment = c.increment;
            QCOMPARE(computeNewDate(params, dates, c.position).toString(Qt::ISODate), c.result);
        }
        params.source = TimestampParams::ExifDigitized;
        QVERIFY(!computeNewDate(params, dates, 0).isValid());
    }

    void datesOfEachFile()
    {
        makePhotos(2);
        ExifTool::instance()->writeTags(folder + "1.jpg", { "-DateTimeOriginal=2020:03:29 01:30:00" }, false, false);
        QVERIFY(run<DlgTimestamp>({ 0, 1 }, [](DlgTimestamp *dialog) {
            dialog->findChild<QRadioButton *>("rbChoice")->setChecked(true);
            dialog->findChild<QComboBox *>("cbChoice")->setCurrentIndex(TimestampParams::ExifTaken);
            dialog->findChild<QTimeEdit *>("teAdd")->setTime({ 1, 0 });
            for (const char *box : { "cbExifTaken", "cbModify" })
                dialog->findChild<QCheckBox *>(box)->setChecked(true);
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "DateTimeOriginal"), "2020:03:29 02:30:00");
        QCOMPARE(QFileInfo(folder + "1.jpg").lastModified().date(), QDate(2020, 3, 29));
        QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "DateTimeOriginal"), "");
    }

    void filmsFollowWithTheirOwnDates()
    {
        makePhotos(1);
        ExifTool::instance()->writeTags(folder + "1.jpg", { "-DateTimeOriginal=2024:05:01 12:00:00" }, false, false);
        const QStringList picture{ "-f", "lavfi", "-i", "color=red:s=32x16:d=0.2", "-c:v", "mjpeg" };
        const QStringList dated{ "-metadata", "creation_time=2024-05-01T12:00:00Z" };
        QVERIFY(testing::ffmpeg(picture + dated + QStringList(folder + "2.mov")));
        QVERIFY(testing::ffmpeg(picture + dated + QStringList(folder + "3.mov")));
        QVERIFY(testing::ffmpeg(picture + QStringList(folder + "4.mov")));
        ExifTool::instance()->writeTags(folder + "3.mov",
            { "-Keys:CreationDate=2024:05:01 14:00:00+02:00", "-XMP-exif:DateTimeOriginal=2024:05:01 14:00:00" }, false,
            false);
        const QByteArray undated = testing::readFile(folder + "4.mov");
        QVERIFY(run<DlgTimestamp>({ 0, 1, 2, 3 }, [](DlgTimestamp *dialog) {
            dialog->findChild<QRadioButton *>("rbChoice")->setChecked(true);
            dialog->findChild<QComboBox *>("cbDayList")->setCurrentIndex(TimestampParams::Subtract);
            dialog->findChild<QSpinBox *>("sbAdd")->setValue(1);
            dialog->findChild<QTimeEdit *>("teAdd")->setTime({ 1, 2, 3 });
            dialog->findChild<QCheckBox *>("cbExifTaken")->setChecked(true);
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        QCOMPARE(messages, QStringList());
        const std::pair<const char *, const char *> expected[] = {
            { "1.jpg", "2024:04:30 13:02:03" },
            { "2.mov", "2024:04:30 13:02:03 2024:04:30 13:02:03 2024:04:30 13:02:03" },
            { "3.mov",
                "2024:04:30 13:02:03 2024:04:30 13:02:03 2024:04:30 13:02:03 2024:04:30 15:02:03+02:00 "
                "2024:04:30 15:02:03" },
        };
        for (const auto &[name, dates] : expected) {
            const QByteArray reply = ExifTool::instance()->run(folder + name,
                { "-s3", "-ExifIFD:DateTimeOriginal", "-QuickTime:CreateDate", "-QuickTime:TrackCreateDate",
                    "-QuickTime:MediaCreateDate", "-Keys:CreationDate", "-XMP-exif:DateTimeOriginal" });
            QCOMPARE(reply.simplified(), dates);
        }
        QCOMPARE(testing::readFile(folder + "4.mov"), undated);
    }

    void aPhonesFilmMovesFromSummerIntoWinter()
    {
        const QByteArray zone = qgetenv("TZ");
        const auto restore = qScopeGuard([&] {
            qputenv("TZ", zone);
            tzset();
        });
        qputenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3");
        tzset();
        makePhotos(0);
        QVERIFY(testing::ffmpeg({ "-f", "lavfi", "-i", "color=red:s=32x16:d=0.2", "-c:v", "mjpeg", "-metadata",
            "creation_time=2024-05-01T12:00:00Z", "-metadata", "com.android.version=10", "-movflags",
            "use_metadata_tags", folder + "1.mov" }));
        QVERIFY(typeDateTaken({ 2024, 12, 3 }, { 11, 0 }));
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.mov", "CreateDate"), "2024:12:03 10:00:00");
    }

    // A film from a camera that knew no files yet
    void aFilmMovesBeforeTheFirstOnes()
    {
        makePhotos(0);
        QVERIFY(testing::ffmpeg({ "-f", "lavfi", "-i", "color=red:s=32x16:d=0.2", "-c:v", "mjpeg", "-metadata",
            "creation_time=2024-05-01T12:00:00Z", folder + "1.mov" }));
        QVERIFY(typeDateTaken({ 1966, 7, 30 }, { 15, 0 }));
        const QDateTime first(QDate(1904, 1, 1), { 0, 0 }, Qt::UTC), typed(QDate(1966, 7, 30), { 15, 0 }, Qt::UTC);
        const quint32 stored = qToBigEndian(quint32(first.secsTo(typed)));
        QVERIFY(testing::readFile(folder + "1.mov").contains({ reinterpret_cast<const char *>(&stored), 4 }));
    }

    void aSecondTryShiftsNoDateTwice()
    {
        makePhotos(2);
        for (const char *name : { "1.jpg", "2.jpg" })
            ExifTool::instance()->writeTags(folder + name, { "-DateTimeOriginal=2020:03:29 01:30:00" }, false, false);
        const int size = 3 << 20;
        QVERIFY(testing::writeFile(folder + "2.jpg", testing::readFile(folder + "2.jpg") + QByteArray(size, 0)));
        QVERIFY(run<DlgTimestamp>({ 0, 1 }, [=](DlgTimestamp *dialog) {
            dialog->findChild<QRadioButton *>("rbChoice")->setChecked(true);
            dialog->findChild<QComboBox *>("cbChoice")->setCurrentIndex(TimestampParams::ExifTaken);
            dialog->findChild<QTimeEdit *>("teAdd")->setTime({ 1, 0 });
            dialog->findChild<QCheckBox *>("cbExifTaken")->setChecked(true);
            auto *writeAll = dialog->findChild<QPushButton *>("pbWriteAll");
            {
                const testing::FullDisk tooSmallForOne(size);
                writeAll->click();
            }
            writeAll->click();
        }));
        QCOMPARE(messages.size(), 1);
        for (const char *name : { "1.jpg", "2.jpg" })
            QCOMPARE(ExifTool::instance()->tagValue(folder + name, "DateTimeOriginal"), "2020:03:29 02:30:00");
    }

    // A comma inside an item is part of it.
    void transferCarriesItemsOver()
    {
        makePhotos(1);
        ExifTool::instance()->writeTags(folder + "1.jpg",
            { "-sep", "|", "-XMP:Creator=Smith, John|Ann", "-XMP:Subject=Lyon, Rhone|sea" }, false, false);
        AppSettings::instance()->settings().setValue(
            "DlgTransfer/items", QStringList{ "IPTC:Keywords", "XMP:subject", "IPTC:Contact" });
        AppSettings::instance()->settings().setValue(
            "DlgTransfer/values", QStringList{ "{XMP:subject}, new", "{XMP:Creator}", "Bob, Eve" });
        QVERIFY(run<DlgTransfer>({ 0 }, [](DlgTransfer *dialog) { press(dialog, Button::Ok); }));
        const QByteArray reply = ExifTool::instance()->run(
            folder + "1.jpg", { "-s3", "-sep", "|", "-IPTC:Keywords", "-XMP:Subject", "-IPTC:Contact" });
        QCOMPARE(reply.split('\n').mid(0, 3), QByteArrayList({ "Lyon, Rhone|sea|new", "Smith, John|Ann", "Bob|Eve" }));
    }

    // The dates of a scan are those of the old photo, and not its EXIF date.
    void datesThatSaidTheSameMoveToo()
    {
        makePhotos(2);
        const QStringList exif{ "-EXIF:DateTimeOriginal=2020:03:29 01:30:00", "-EXIF:CreateDate=2020:03:29 01:30:00" };
        ExifTool::instance()->writeTags(folder + "1.jpg",
            exif
                + QStringList{ "-XMP-photoshop:DateCreated=2020:03:29 01:30:00+02:00", "-IPTC:DateCreated=2020:03:29",
                    "-IPTC:TimeCreated=01:30:00+02:00", "-IPTC:DigitalCreationDate=2020:03:29" },
            false, false);
        ExifTool::instance()->writeTags(folder + "2.jpg",
            exif + QStringList{ "-XMP-photoshop:DateCreated=1930:12:24", "-IPTC:DateCreated=1930:12:24" }, false,
            false);
        QVERIFY(run<DlgTimestamp>({ 0, 1 }, [](DlgTimestamp *dialog) {
            dialog->findChild<QRadioButton *>("rbChoice")->setChecked(true);
            dialog->findChild<QComboBox *>("cbChoice")->setCurrentIndex(TimestampParams::ExifTaken);
            dialog->findChild<QTimeEdit *>("teAdd")->setTime({ 23, 0 });
            dialog->findChild<QCheckBox *>("cbExifTaken")->setChecked(true);
            dialog->findChild<QCheckBox *>("cbExifDigit")->setChecked(true);
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        const std::pair<const char *, const char *> expected[] = {
            { "1.jpg", "2020:03:30 00:30:00|2020:03:30 00:30:00+02:00|2020:03:30|00:30:00+02:00|2020:03:30" },
            { "2.jpg", "2020:03:30 00:30:00|1930:12:24|1930:12:24" },
        };
        for (const auto &[name, dates] : expected) {
            const QByteArray reply = ExifTool::instance()->run(folder + name,
                { "-s3", "-EXIF:DateTimeOriginal", "-XMP-photoshop:DateCreated", "-IPTC:DateCreated",
                    "-IPTC:TimeCreated", "-IPTC:DigitalCreationDate" });
            QCOMPARE(reply.trimmed().replace('\n', '|'), dates);
        }
    }

    // A series is captioned without the mouse: the fields leave these keys to the buttons where there is no further
    // word.
    void keysLeadToTheNextPhoto()
    {
        makePhotos(2);
        run<DlgIptc>({ 0, 1 }, [](DlgIptc *dialog) {
            const auto takesKey = [](QWidget *field, int key) {
                QKeyEvent event(QEvent::ShortcutOverride, key, Qt::ControlModifier);
                QApplication::sendEvent(field, &event);
                return event.isAccepted();
            };
            auto *caption = dialog->findChild<QWidget *>("wCaption")->findChild<QPlainTextEdit *>();
            QComboBox *headline = dialog->findChild<IptcEditBase *>("wHeadline")->combo();
            caption->setPlainText("two words");
            headline->setEditText("two words");
            for (QWidget *field : QWidgetList{ caption, headline }) {
                QTest::keyClick(field, Qt::Key_Home);
                QVERIFY(takesKey(field, Qt::Key_Right) && !takesKey(field, Qt::Key_Left));
                QTest::keyClick(field, Qt::Key_End);
                QVERIFY(!takesKey(field, Qt::Key_Right) && takesKey(field, Qt::Key_Left));
            }
        });
    }

    void transfer()
    {
        makePhotos(1);
        const QStringList names{ "IPTC:Caption", "IPTC:Keywords", "IPTC:Object Cycle", "XMP:title", "EXIF:Date Taken",
            "description", "IPTC:Headline" };
        const QStringList values{ "Łódź &lt; 東京 {Filename}", "a, b", "a", "{IPTC:Caption}{IPTC:City}",
            "20240105 09:03:07", "{XMP:Title}\n2", "{IPTC:Caption}, {IPTC:Contact}" };
        AppSettings::instance()->settings().setValue("DlgTransfer/items", names);
        AppSettings::instance()->settings().setValue("DlgTransfer/values", values);
        QVERIFY(run<DlgTransfer>({ 0 }, [](DlgTransfer *dialog) { press(dialog, Button::Ok); }));
        const std::pair<const char *, const char *> expected[] = {
            { "IPTC:Caption-Abstract", "Łódź &lt; 東京 1" },
            { "IPTC:Keywords", "a, b" },
            { "IPTC:ObjectCycle", "Morning" },
            { "XMP:Title", "Washington, D.C." },
            { "EXIF:DateTimeOriginal", "2024:01:05 09:03:07" },
            { "IPTC:City", "Washington, D.C." },
            { "IPTC:Headline", "Old 1" },
        };
        // The last has no source: the photo had no caption.
        for (const auto &[tag, value] : expected)
            QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", tag), value);
        QVERIFY(DescriptionFile().description(folder + "1.jpg").startsWith("Title 1"));
    }

    void iptcEditorShowsWhatWasTransferred()
    {
        makePhotos(1);
        ExifTool::instance()->writeTags(folder + "1.jpg",
            { "-IPTC:Caption-Abstract=old", "-XMP:Description=old", "-IPTC:City=", "-XMP:City=Rome" }, false, false);
        AppSettings::instance()->settings().setValue("DlgTransfer/items", QStringList("IPTC:Caption"));
        AppSettings::instance()->settings().setValue("DlgTransfer/values", QStringList("new"));
        QVERIFY(run<DlgTransfer>({ 0 }, [](DlgTransfer *dialog) { press(dialog, Button::Ok); }));
        run<DlgIptc>({ 0 }, [](DlgIptc *dialog) {
            QCOMPARE(dialog->findChild<IptcEditBase *>("wCaption")->text(), "new");
            QCOMPARE(dialog->findChild<IptcEditBase *>("wCity")->text(), "Rome");
        });
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "XMP:Description"), "old");
    }

    // The standard allows 32 characters in each, and a time without a zone says less than one with it.
    void transferKeepsLongTexts()
    {
        const QString text(40, 'x');
        makePhotos(1);
        ExifTool::instance()->writeTags(folder + "1.jpg",
            { "-m", "-IPTC:By-line=" + text, "-IPTC:CodedCharacterSet=", "-IPTC:ObjectCycle#=p" }, false, false);
        const QSet<QString> before = testing::tagsOf(folder + "1.jpg");
        AppSettings::instance()->settings().setValue("DlgTransfer/items", QStringList("IPTC:Source"));
        AppSettings::instance()->settings().setValue("DlgTransfer/values", QStringList(text));
        QVERIFY(run<DlgTransfer>({ 0 }, [](DlgTransfer *dialog) { press(dialog, Button::Ok); }));
        QCOMPARE(changes(before, folder + "1.jpg"), "+[IPTC] Source : " + text);
    }

    void comments()
    {
        makePhotos(2);
        QVERIFY(run<DlgComment>({ 0, 1 }, [](DlgComment *dialog) {
            dialog->findChild<QCheckBox *>("cbUseSame")->setChecked(true);
            QTest::keyClicks(dialog->findChild<QPlainTextEdit *>("teComment"), "Remark");
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        }));
        for (const char *name : { "1.jpg", "2.jpg" }) {
            QCOMPARE(ExifTool::instance()->tagValue(folder + name, "Comment"), "Remark");
            QCOMPARE(DescriptionFile().description(folder + name), "Remark");
        }

        const struct {
            const char *comment, *caption;
        } cases[] = { { "Corrected", "Corrected" }, { "", "Corrected" } };
        ExifTool::instance()->writeTags(folder + "1.jpg", { "-IPTC:Caption-Abstract=Remark" }, false, false);
        for (const auto &c : cases) {
            DescriptionFile descriptions;
            QCOMPARE(writeDescription(folder + "1.jpg", {}, c.comment, 0, descriptions, false), Written::Metadata);
            QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "Comment"), c.comment);
            QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "Caption-Abstract"), c.caption);
        }
    }

    void theNextFileAsksAboutTypedComments()
    {
        makePhotos(2);
        run<DlgComment>({ 0, 1 }, [this](DlgComment *dialog) {
            dialog->findChild<QCheckBox *>("cbUseSame")->setChecked(false);
            dialog->findChild<QGroupBox *>("cbDescription")->setChecked(true);
            for (const char *button : { "tbNext", "tbPrevious" })
                dialog->findChild<QToolButton *>(button)->click();
            QCOMPARE(messages.size(), 0);
            QTest::keyClicks(dialog->findChild<QPlainTextEdit *>("teDescription"), "Ann");
            dialog->findChild<QToolButton *>("tbNext")->click();
        });
        QCOMPARE(messages.size(), 1);
        QCOMPARE(DescriptionFile().description(folder + "1.jpg"), "Ann");
    }

    void writeAllAsksAboutTextsThatNobodyTyped()
    {
        makePhotos(2);
        const struct {
            QMessageBox::StandardButton answer;
            const char *comment, *description; // typed before the old text
            int questions;
            const char *commentOfOther, *descriptionOfOther;
        } cases[] = {
            { QMessageBox::No, "Summer", "", 1, "Summer", "Bob" },
            { QMessageBox::Cancel, "Late ", "", 1, "Summer", "Bob" },
            { QMessageBox::No, "", "", 1, "Summer", "Bob" },
            { QMessageBox::No, "", "With ", 0, "Summer", "With Ann" },
            { QMessageBox::Yes, "", "", 1, "Summer", "Ann" },
        };
        for (const auto &c : cases) {
            DescriptionFile descriptions;
            descriptions.setDescription(folder + "1.jpg", "Ann");
            descriptions.setDescription(folder + "2.jpg", "Bob");
            QVERIFY(descriptions.save());
            answer = c.answer;
            messages.clear();
            run<DlgComment>({ 0, 1 }, [&](DlgComment *dialog) {
                dialog->findChild<QCheckBox *>("cbUseSame")->setChecked(false);
                for (const char *box : { "cbComment", "cbDescription" })
                    dialog->findChild<QGroupBox *>(box)->setChecked(true);
                QTest::keyClicks(dialog->findChild<QPlainTextEdit *>("teComment"), c.comment);
                QTest::keyClicks(dialog->findChild<QPlainTextEdit *>("teDescription"), c.description);
                dialog->findChild<QPushButton *>("pbWriteAll")->click();
            });
            QCOMPARE(messages.size(), c.questions);
            QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "Comment"), c.commentOfOther);
            QCOMPARE(DescriptionFile().description(folder + "2.jpg"), c.descriptionOfOther);
        }
    }

    void aFolderBeforeThePhotosGreysNoComment()
    {
        makePhotos(1);
        QVERIFY(QDir(folder).mkdir("sub"));
        run<DlgComment>({ 0, 1 }, [](DlgComment *dialog) {
            QVERIFY(dialog->findChild<QLineEdit *>("leFilename")->text().endsWith("1.jpg"));
            QVERIFY(dialog->findChild<QGroupBox *>("cbComment")->isEnabled());
            QVERIFY(dialog->findChild<QToolButton *>("tbPrevious")->isEnabled());
            dialog->findChild<QGroupBox *>("cbComment")->setChecked(true);
            QTest::keyClicks(dialog->findChild<QPlainTextEdit *>("teComment"), "Remark");
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        });
        QCOMPARE(ExifTool::instance()->tagValue(folder + "1.jpg", "Comment"), "Remark");
        QCOMPARE(messages, QStringList());
    }

    // The image library can't write into it, and it has no place for a comment.
    void photosOfPhones()
    {
        const QString photo = folder + "1.heic";
        QVERIFY(QFile::copy(testing::dataPath("read/heic/photo.heic"), photo));
        QVERIFY(run<DlgEditXMP>({ 0 }, [](DlgEditXMP *dialog) {
            dialog->findChild<XmpEditBase *>("wDescription")->setText("Caption");
            press(dialog, Button::Save);
        }));
        QCOMPARE(messages, QStringList());
        QCOMPARE(ExifTool::instance()->tagValue(photo, "XMP:Description"), "Caption");

        // ExifTool takes a second for each photo, which is too long for a star.
        const QByteArray captioned = testing::readFile(photo);
        MetadataUpdateOptions options;
        QCOMPARE(writeMarks(photo, { { "xmp.Rating", 4 } }, options), Written::Marks);
        QVERIFY(testing::readFile(photo) == captioned);

        run<DlgComment>({ 0 }, [](DlgComment *dialog) {
            dialog->findChild<QCheckBox *>("cbUseSame")->setChecked(true);
            QVERIFY(!dialog->findChild<QWidget *>("cbComment")->isEnabled());
            QTest::keyClicks(dialog->findChild<QPlainTextEdit *>("teDescription"), "Remark");
            dialog->findChild<QPushButton *>("pbWrite")->click();
        });
        QCOMPARE(DescriptionFile().description(photo), "Remark");
        QCOMPARE(messages, QStringList());

        // The photo behind it has a place for the comment.
        makePhotos(2);
        QVERIFY(QFile::remove(folder + "1.jpg"));
        run<DlgComment>({ 0, 1 }, [](DlgComment *dialog) {
            QTest::keyClicks(dialog->findChild<QPlainTextEdit *>("teDescription"), "All");
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        });
        QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "Comment"), "AllRemark");
        run<DlgComment>({ 0, 1 }, [](DlgComment *dialog) {
            dialog->findChild<QPlainTextEdit *>("teDescription")->clear();
            dialog->findChild<QPushButton *>("pbWriteAll")->click();
        });
        QCOMPARE(ExifTool::instance()->tagValue(folder + "2.jpg", "Comment"), "AllRemark");

        DescriptionFile descriptions;
        QCOMPARE(writeDescription(photo, "Same", "Same", 0, descriptions, false), Written::Nothing);
        QCOMPARE(writeDescription(photo, "Same", "Other", 0, descriptions, false), Written::Failed);
    }

    void iptcTemplateOfTheImport()
    {
        const QString path = AppSettings::instance()->userDataFolder() + "import.iptc";
        for (const char *text : { "applied", "closed" }) {
            testing::whenShown<DlgIptc>(this, [&](DlgIptc *dialog) {
                dialog->findChild<IptcEditBase *>("wByline")->setText(text);
                if (text == QString("applied"))
                    return press(dialog, Button::Open);
                testing::whenShown<QMessageBox>(
                    dialog, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
                dialog->close();
            });
            QVERIFY(DlgIptc().execForTemplate("import"));
            IptcFields saved;
            QVERIFY(saved.loadTemplate(path));
            QCOMPARE(saved.text(IptcByline, {}), text);
        }
    }
};

TEST_CLASS(MetadataEditorsTest)
#include "metadataeditors_test.moc"
