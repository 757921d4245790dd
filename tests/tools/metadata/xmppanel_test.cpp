/*
 * Checks how XMP values travel between the editing panel, template files on disk and the dialog
 * that chooses such a file. The panel tests build an EditXMPWidget, fill it through setValues() or
 * its child fields, and compare values() with what went in. The file tests write a map with
 * saveXmpTemplate() and read it back with readXmpTemplate(). The maps are keyed by property path,
 * so expected key lists stand in sorted order. The tests share one temporary folder but use
 * different names in it, so none depends on what another has left there.
 */
#include "core/appsettings.h"
#include "tests/support/dialogs.h"
#include "tests/support/testing.h"
#include "tools/metadata/fields/xmpeditors.h"
#include "tools/metadata/templates/dlgiptctemplate.h"
#include "tools/metadata/xmp/editxmpwidget.h"
#include "tools/metadata/xmp/xmptemplate.h"
#include "views/filelist/ratingwidget.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QSettings>

// If writing or reading fails, the answer holds the single key "failed", so that the caller's
// comparison of keys or values fails too.
static QVariantMap roundTrip(const QString &path, const QVariantMap &values)
{
    QVariantMap read;
    if (!saveXmpTemplate(path, values) || !readXmpTemplate(path, read))
        return { { "failed", true } };
    return read;
}

class XmpPanelTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    static void build(EditXMPWidget &panel, bool placeholders = true)
    {
        // The flag is captured by copy because the parameter is gone once build() returns, while
        // the panel may ask later.
        panel.buildFields([=] { return placeholders; }, [](const QString &, const QString &) { return "photo"; });
    }

private slots:
    // What a control can't show comes back as the file had it.
    void loadedValuesComeBack()
    {
        // The single creator has a comma in it and must not come back as two entries. The urgency
        // and the rating are numbers at the edge of what a control may offer, and the date is a
        // bare year.
        const QVariantMap loaded = {
            { "dc.title", "Łódź\n東京 \"{a}\"" },
            { "dc.creator", QStringList("Smith, John") },
            { "photoshop.Urgency", "9" },
            { "photoshop.DateCreated", "2021" },
            { "xmpRights.Marked", "true" },
            { "xmp.Rating", "-1" },
            { "xmp.CreateDate", "2021-03-04T05:06:07+01:00" },
            { "HierarchicalKeyword", QStringList{ "Places|Oslo", "sea" } },
            { "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity", "Oslo" },
        };
        EditXMPWidget panel;
        build(panel);
        QSignalSpy changes(&panel, &EditXMPWidget::hasChanged);
        panel.setValues(loaded);
        // Filling the panel from code is not a change by the user.
        QCOMPARE(changes.size(), 0);
        const QVariantMap values = panel.values();
        for (auto entry = loaded.begin(); entry != loaded.end(); ++entry) {
            // The creation date is shown in a label but not handed back, which is checked after
            // the loop.
            if (entry.key() != "xmp.CreateDate")
                QCOMPARE(values[entry.key()], *entry);
        }
        QVERIFY(!values.contains("dc.subject") && !values.contains("xmp.CreateDate"));
        QCOMPARE(panel.findChild<QLabel *>("lCreationDate")->text(), "2021-03-04 05:06:07+01:00");

        // The value is set and the signal is emitted by hand, as if the user had clicked. Both
        // together must count as one change.
        panel.findChild<RatingWidget *>()->setRating(3);
        emit panel.findChild<RatingWidget *>()->ratingChanged(3);
        QCOMPARE(panel.values()["xmp.Rating"], "3");
        QCOMPARE(changes.size(), 1);
    }

    void datesAreReadInTheUsersForm()
    {
        // A null date marks input that must be refused, while an empty string is an accepted date.
        const struct {
            const char *typed, *date;
        } cases[] = {
            { "24.12.1930", "1930-12-24" },
            { "24.12.1930 18:05", "1930-12-24T18:05:00" },
            { "12/24/1930", "1930-12-24" },
            { "1930", "1930" },
            { "1930-12", "1930-12" },
            { "1930-12-24T18:05:00+01:00", "1930-12-24T18:05:00+01:00" },
            { "{EXIF:Date}", "{EXIF:Date}" },
            { "", "" },
            { "1930-13-01", nullptr },
            { "Christmas", nullptr },
        };
        // With this locale "12/24/1930" is read month first. It has to be set before the panel is
        // built, and the dotted form with the day first must be understood all the same.
        QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates));
        EditXMPWidget panel;
        build(panel);
        panel.setMultipleSelectionEnabled(false);
        auto *field = panel.findChild<QLineEdit *>("leDateCreated");
        QObject user;
        int refused = 0;
        // checkRequired() reports a bad date in a message box, which would wait for the user if
        // nothing closed it.
        testing::whileShown<QMessageBox>(&user, [&](QMessageBox *box) {
            ++refused;
            box->accept();
        });
        for (const auto &c : cases) {
            // Typing adds to what is in the field, so each case starts from an empty panel and an
            // empty field.
            panel.setValues({});
            field->clear();
            QTest::keyClicks(field, c.typed);
            // The tool tip is where the field explains a refusal, so it is empty exactly for
            // accepted dates.
            QCOMPARE(field->toolTip().isEmpty(), c.date != nullptr);
            QCOMPARE(panel.checkRequired(), c.date || !*c.typed);
            // A null c.date compares equal to an empty string: of a refused date no text may get
            // into the values.
            QCOMPARE(panel.values()["photoshop.DateCreated"].toString(), c.date);
        }
        // One box each for "1930-13-01" and "Christmas"; the accepted cases ask nothing.
        QCOMPARE(refused, 2);
        QLocale::setDefault(QLocale::c());
    }

    void emptyFields()
    {
        EditXMPWidget panel;
        build(panel);
        // There is no such file, so the panel reads settings without a single entry.
        const QSettings defaults(folder.filePath("none.ini"), QSettings::IniFormat);
        panel.readSettings(defaults);
        panel.findChild<XmpEditBase *>("wDocumentTitle")->setText("a");
        // Values meant for several photos leave out empty fields, so that they don't wipe what the
        // photos have. Only the title and the two dates remain.
        QCOMPARE(panel.valuesForAll().keys(), QStringList({ "dc.title", "xmp.CreateDate", "xmp.ModifyDate" }));

        // One photo alone: what the user has emptied is meant to go.
        QCOMPARE(panel.values()["photoshop.City"], "");
        QCOMPARE(panel.values()["HierarchicalKeyword"], QStringList());
    }

    void flatKeywordsAreShownToo()
    {
        EditXMPWidget panel;
        build(panel);
        panel.setValues(
            { { "dc.subject", QStringList{ "Oslo", "sea" } }, { "lr.hierarchicalSubject", "Places|Oslo" } });
        // "Oslo" is already the last part of "Places|Oslo" and isn't repeated; "sea" has no such
        // path and is added.
        QCOMPARE(panel.values()["HierarchicalKeyword"], QStringList({ "Places|Oslo", "sea" }));
    }

    void templateFiles()
    {
        const QString contact = "Iptc4xmpCore.CreatorContactInfo/Iptc4xmpCore.CiAdrCity";
        const QStringList keywords{ "Places|Oslo", "sea" };
        // The title has characters that XML must escape. The empty city and the rating "0" stand
        // for fields without a value, and neither may reach a file.
        const QVariantMap values = {
            { "dc.title", "<Łódź> & \"東京\"" },
            { "dc.creator", QStringList{ "Ann", "Bob" } },
            { "dc.rights", QStringList("free") },
            { "photoshop.City", "" },
            { "xmp.Rating", "0" },
            { contact, "Oslo" },
            { "HierarchicalKeyword", keywords },
        };
        const QVariantMap fields = roundTrip(folder.filePath("a.lxmp"), values);
        QCOMPARE(fields.keys(), QStringList({ "HierarchicalKeyword", contact, "dc.creator", "dc.rights", "dc.title" }));
        // The ending chooses the format whatever its case: "a.XMP" becomes an XMP packet, "a.lxmp"
        // a list of fields.
        const QVariantMap packet = roundTrip(folder.filePath("a.XMP"), values);
        const QByteArray document = testing::readFile(folder.filePath("a.XMP"));
        QVERIFY(document.startsWith("<x:xmpmeta"));
        // Creators have an order and need a sequence, while the rights are a plain text although
        // they were given as a list.
        QVERIFY(document.contains("<rdf:Seq>") && document.contains(">free</dc:rights>"));
        for (const QVariantMap &read : { fields, packet }) {
            QCOMPARE(read["dc.title"], values["dc.title"]);
            QCOMPARE(read["dc.creator"], values["dc.creator"]);
            QCOMPARE(read[contact], "Oslo");
            QCOMPARE(keywordsOfValues(read), keywords);
            QVERIFY(!read.contains("photoshop.City") && !read.contains("xmp.Rating"));
        }
    }

    void unreadableTemplatesChangeNothing()
    {
        const struct {
            const char *content;
            bool readable;
        } cases[] = {
            { "", false },
            { "<xmp_template version=\"2.0\"><dc.title>a</dc.title></xmp_template>", false },
            { "<xmp_template version=\"1.0\"><dc.title>a</dc.title><dc.rights>b", false },
            { "<xmp_template version=\"1.0\"><dc.Subject>a</dc.Subject><dc.rights/></xmp_template>", true },
            { "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\"><rdf:RDF", false },
        };
        const QString path = folder.filePath("b.xmp");
        for (const auto &c : cases) {
            QVERIFY(testing::writeFile(path, c.content));
            // The old entry shows whether a failed reading has touched the map.
            QVariantMap values{ { "old", 1 } };
            QCOMPARE(readXmpTemplate(path, values), c.readable);
            // "dc.subject" sorts before "old", so the check holds whether or not the old entry
            // stays. "dc.rights" would sort before both, so its empty element must have given no
            // entry.
            QCOMPARE(values.firstKey(), c.readable ? "dc.subject" : "old");
        }
        QVariantMap values;
        QVERIFY(!readXmpTemplate(folder.filePath("missing.xmp"), values));
        // Saving doesn't create the folder that is missing.
        QVERIFY(!saveXmpTemplate(folder.filePath("missing/a.lxmp"), {}));
    }

    void chooser()
    {
        const QString place = folder.filePath("templates/");
        for (const char *name : { "press.xmp", "Old.LXMP", "b.iptc", ".hidden.xmp" })
            QVERIFY(testing::writeFile(place + name, "x"));
        // Both XMP endings count in either case; the IPTC template and the hidden file are left
        // out.
        QCOMPARE(listTemplateFiles(place, true), QStringList({ "Old.LXMP", "press.xmp" }));

        // Without a typed text the dialog keeps its own choice, the first file of the list. A
        // typed name gets the ending of its kind unless it has one, so "new.xmp" becomes
        // "new.xmp.iptc" among IPTC templates.
        const struct {
            bool saving, xmp;
            const char *typed, *name;
        } cases[] = {
            { true, true, "new", "new.xmp" },
            { true, true, "new.LXMP", "new.LXMP" },
            { true, false, "new.xmp", "new.xmp.iptc" },
            { false, true, nullptr, "Old.LXMP" },
        };
        for (const auto &c : cases) {
            // Has to be prepared first, since getTemplate() returns only when the dialog is
            // closed.
            testing::whenShown<DlgIptcTemplate>(this, [&](DlgIptcTemplate *dialog) {
                QCOMPARE(dialog->findChild<QCheckBox *>()->isVisible(), !c.saving);
                if (c.typed)
                    dialog->findChild<QComboBox *>()->setEditText(c.typed);
                // Checked even while it is hidden: on saving there is no merge variable to write
                // to, and the local one must stay false.
                dialog->findChild<QCheckBox *>()->setChecked(true);
                dialog->accept();
            });
            bool merge = false;
            QCOMPARE(DlgIptcTemplate::getTemplate(nullptr, place, c.saving, c.saving ? nullptr : &merge, c.xmp),
                place + c.name);
            QCOMPARE(merge, !c.saving);
        }
        testing::whenShown<DlgIptcTemplate>(this, [&](DlgIptcTemplate *dialog) {
            auto *ok = dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok);
            // An empty name, a hidden one and a blank one can't be accepted.
            for (const char *name : { "", ".a", " " }) {
                dialog->findChild<QComboBox *>()->setEditText(name);
                QVERIFY(!ok->isEnabled());
            }
            dialog->reject();
        });
        QCOMPARE(DlgIptcTemplate::getTemplate(nullptr, place, true, nullptr, true), QString());
    }
};

TEST_CLASS(XmpPanelTest)
#include "xmppanel_test.moc"
