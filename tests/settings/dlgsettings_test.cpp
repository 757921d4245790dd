/*
 * Tests the settings dialog end to end by opening it through runSettings(), working its controls
 * from a callback and closing it as accepted or rejected. What the dialog did is then read from
 * the live settings singletons, often after restart(), to show that a change also survives being
 * stored. The helpers before the class turn records and controls into maps that can be compared,
 * so everyTab() can cover the tabs without knowing their settings. The singletons are shared by
 * all tests, so init() resets them first, and tests that open a catalog under a temporary folder
 * close it before that folder goes.
 */
#include "catalog/cdb.h"
#include "core/catalogsettings.h"
#include "core/knownformats.h"
#include "items/model/itemmodel.h"
#include "settings/dlgsettingspanel.h"
#include "settings/pagetable.h"
#include "settings/shellintegration.h"
#include "tests/settings/settingsrun.h"
#include "tests/support/dialogs.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "widgets/colors/mycolorbutton.h"
#include "widgets/theme/theme.h"

#include <QGroupBox>
#include <QRadioButton>
#include <QStackedWidget>
#include <QTableWidget>
#include <QTextEdit>

// The live records as they would be written.
static QVariantMap recordValues()
{
    // Declared before the store, so the store is destroyed first and the folder with its file is
    // removed after it.
    const QTemporaryDir folder;
    QSettings store(folder.filePath("records.ini"), QSettings::IniFormat);
    AppSettings::instance()->save(store);
    LoadOptions::instance()->write("Load", &store);
    LoadOptions::instance()->saveSettings.writeSave("Save", &store);
    MyThumbSettings::instance()->save(store);
    ViewSettings::instance()->save(store);
    FileTypeManager::instance()->writeCategories(store);
    CompanionFiles::instance()->writeSettings(store);
    QVariantMap values;
    for (const QString &key : store.allKeys())
        values[key] = store.value(key);

    // The filters' defaults have bits that stand for nothing.
    const QPair<const char *, uint> masks[]
        = { { "Browser/customFilter", 0xFF7 }, { "Browser/thumbnailFilter", 0xED5 }, { "Viewer/viewFilter", 0xC57 } };
    // Masking keeps a meaningless bit from showing up as a changed setting. For
    // "Browser/customFilter", 0xFFF and 0xFF7 both become 0xFF7, so bit 0x8 no longer matters.
    for (const auto &[key, meaningful] : masks)
        values[key] = values[key].toUInt() & meaningful;
    if (!MyThumbSettings::instance()->catalog.hasBasePath())
        values.remove("DB/basePath"); // empty or "/"
    return values;
}

// Returns the keys whose values differ, separated by spaces, or an empty string if the maps agree.
// A key found in one map only is compared with an invalid QVariant. With {a:1, b:2} and {a:1, b:3,
// c:4} the result is "b c".
static QString differences(const QVariantMap &before, const QVariantMap &after)
{
    QStringList keys;
    for (const QString &key : before.keys() + after.keys()) {
        if (before.value(key) != after.value(key))
            keys << key;
    }
    // A key that is in both maps is visited twice, so a differing one was added twice.
    keys.removeDuplicates();
    return keys.join(' ');
}

// The controls of the tab that is shown, without those that hold no setting of their own.
static QWidgetList settingControls(const DlgSettings &dialog)
{
    // Matched by object name. A new control that chooses what to show or edit, instead of holding
    // a value that is saved, belongs here, or everyTab() will change it and expect it back.
    static const QStringList others{ "cbTheme", "cbTbChoice", "cbCtxMode", "cbMode", "leFilter", "gbShortcut",
        "formatColors", "labels", "locations", "leDefIcc", "cbJpegli", "cbPresets" };
    const QWidget *page = dialog.findChild<QStackedWidget *>("swPanel")->currentWidget();
    QWidgetList controls;
    // Walks direct children only, so skipping a widget also skips all that lies inside it. A
    // std::function is used because the lambda calls itself.
    const std::function<void(const QWidget *)> collect = [&](const QWidget *parent) {
        for (QWidget *widget : parent->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly)) {
            // Of the direct children of a TemplateWidget only the text edit counts.
            const bool isPreset = parent->inherits("TemplateWidget") && !qobject_cast<QTextEdit *>(widget);
            if (others.contains(widget->objectName()) || isPreset || qobject_cast<QAbstractItemView *>(widget))
                continue;
            // A parent goes in before its children, so a group box is toggled before the controls
            // inside it are changed, and they are then seen as enabled or disabled accordingly.
            controls << widget;
            // Spin boxes and combo boxes have inner widgets, such as a line edit, that would
            // otherwise be changed a second time on their own.
            if (!qobject_cast<QAbstractSpinBox *>(widget) && !qobject_cast<QComboBox *>(widget))
                collect(widget);
        }
    };
    collect(page->findChild<QTabWidget *>()->currentWidget());
    return controls;
}

// Gives the control a value that differs from the present one where it can. The cases are tried in
// order and a widget that fits none is left alone.
static void changeControl(QWidget *widget)
{
    // The color depends on the object name, so different buttons mostly get different colors and a
    // mix-up shows. A check box flips if enabled; if disabled, comparing with false leaves it as
    // it is. Of exclusive radio buttons the last one visited wins. A combo box goes from index 0
    // to its last entry and from any other index to 0. A spin box steps up, or down when it stands
    // at its maximum. A line edit with room for one character gets "#", others their own name with
    // a slash.
    if (auto color = qobject_cast<MyColorButton *>(widget))
        color->setCurrentColor(QColor(1, 2, qHash(widget->objectName()) % 256));
    else if (auto box = qobject_cast<QCheckBox *>(widget))
        box->setChecked(box->isChecked() != box->isEnabled());
    else if (auto radio = qobject_cast<QRadioButton *>(widget))
        radio->setChecked(true);
    else if (auto group = qobject_cast<QGroupBox *>(widget))
        group->setChecked(!group->isChecked());
    else if (auto combo = qobject_cast<QComboBox *>(widget))
        combo->setCurrentIndex(combo->currentIndex() == 0 ? combo->count() - 1 : 0);
    else if (auto spin = qobject_cast<QAbstractSpinBox *>(widget))
        spin->stepBy(spin->property("value") == spin->property("maximum") ? -1 : 1);
    else if (auto edit = qobject_cast<QLineEdit *>(widget))
        edit->setText(edit->maxLength() == 1 ? "#" : edit->objectName() + "/");
    else if (auto text = qobject_cast<QTextEdit *>(widget))
        text->setPlainText("<i>{Filename}</i>");
}

static QVariantMap controlValues(const QWidgetList &controls)
{
    QVariantMap values;
    for (const QWidget *widget : controls) {
        // The running number keeps controls with equal or empty names apart, as in "sbSize#4". The
        // entry is created even for a control whose value is then skipped, so an added or missing
        // control changes the keys and shows up as a difference.
        QVariant &value = values[QString("%1#%2").arg(widget->objectName()).arg(values.size())];
        // A lossless format stores no quality.
        if (qobject_cast<const QSlider *>(widget) || (widget->objectName() == "sbQuality" && !widget->isEnabled()))
            continue;
        // Color buttons and text edits are read by hand, labels are left without a value, and the
        // rest give their Qt user property, such as the checked state or the number. A widget
        // without such a property yields an invalid QVariant.
        if (auto color = qobject_cast<const MyColorButton *>(widget))
            value = color->currentColor();
        else if (auto text = qobject_cast<const QTextEdit *>(widget))
            value = text->toPlainText();
        else if (!qobject_cast<const QLabel *>(widget))
            value = widget->metaObject()->userProperty().read(widget);
    }
    return values;
}

class DlgSettingsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { testing::startImageLibrary(); }

    // Qt Test calls this before every test function and before every data row of everyTab(), so no
    // row sees the changes of the one before.
    void init() { startWithDefaults(); }

    void tableNamesTheTabsOfThePages()
    {
        // Creates each page without the dialog. The tab counts are compared first, which keeps the
        // index into info.tabs in range below.
        for (const SettingsPageInfo &info : settingsPages()) {
            const std::unique_ptr<DlgSettingsPanel> page(info.create());
            const QTabWidget *tabs = page->findChild<QTabWidget *>();
            QCOMPARE(tabs->count(), info.tabs.size());
            for (int tab = 0; tab < tabs->count(); ++tab)
                QCOMPARE(tabs->tabText(tab), info.tabs[tab]);
            // Tries every request from 0 to GeneralRequest: a page must answer with a tab for
            // those listed in the table and with a negative number for the others.
            for (int request = 0; request <= DlgSettings::GeneralRequest; ++request)
                QCOMPARE(page->tabForRequest(request) >= 0, info.requests.contains(request));
        }
    }

    void everyTab_data()
    {
        QTest::addColumn<int>("row");
        // Counts on across the pages, since the dialog's list has one row per tab. If the first
        // page has three tabs, the first tab of the second page is row 3.
        int row = 0;
        for (const SettingsPageInfo &info : settingsPages()) {
            for (const char *tab : info.tabs)
                QTest::addRow("%s %s", info.context, tab) << row++;
        }
    }

    // Checks one tab in three stages: cancelling drops the edits, accepting without edits alters
    // nothing, and accepted edits come back after a restart in both the records and the controls.
    void everyTab()
    {
        QFETCH(int, row);
        MessageLog messages;
        const auto show = [row](DlgSettings &dialog) { pageList(dialog)->setCurrentRow(row); };
        QVariantMap edited;
        const auto changeAll = [&](DlgSettings &dialog) {
            show(dialog);
            for (QWidget *widget : settingControls(dialog))
                changeControl(widget);
            // Read only after all controls were changed, because one change can alter or disable
            // another control. The values expected later are what the dialog finally showed, not
            // what was put in.
            edited = controlValues(settingControls(dialog));
        };

        const QVariantMap defaults = recordValues();
        runSettings(QDialog::Rejected, changeAll);
        QCOMPARE(differences(defaults, recordValues()), "");
        // Accepting an untouched tab must write back exactly what it loaded, so a control that
        // rounds or clips a default is caught here.
        runSettings(QDialog::Accepted, show);
        QCOMPARE(differences(defaults, recordValues()), "");
        QCOMPARE(messages.texts, QStringList());

        runSettings(QDialog::Accepted, changeAll);
        restart();
        const QVariantMap changed = recordValues();
        // This second accept also proves that the stored edits load and save without drifting, as
        // the records are compared with those from just after the restart.
        runSettings(QDialog::Accepted, [&](DlgSettings &dialog) {
            show(dialog);
            QCOMPARE(differences(edited, controlValues(settingControls(dialog))), "");
        });
        QCOMPARE(differences(changed, recordValues()), "");
        removeBrowseWithVerbs();
    }

    void fitsASmallScreen()
    {
        runSettings(QDialog::Rejected, [](DlgSettings &dialog) {
            // Visits every row first, so that all pages exist and count towards the size.
            for (int row = 0; row < pageList(dialog)->count(); ++row) {
                pageList(dialog)->setCurrentRow(row);
                QCoreApplication::processEvents(); // for the layouts
            }
            // Takes the larger of the least and the present size in each direction. A hint of 900
            // x 720 with a size of 1000 x 600 gives 1000 x 720, which fails on the height.
            const QSize needed = dialog.minimumSizeHint().expandedTo(dialog.size());
            QVERIFY2(needed.width() <= 1366 && needed.height() <= 700,
                qPrintable(QString("%1 x %2").arg(needed.width()).arg(needed.height())));
        });
    }

    void requestsChooseTheFirstRow()
    {
        const auto expect = [](int request, const char *title) {
            runSettings(
                QDialog::Rejected,
                [=](DlgSettings &dialog) {
                    QCOMPARE(control<QLabel>(dialog, "title")->text(), title);
                    // Only the page asked for may have been created; the others have to wait until
                    // they are shown.
                    QCOMPARE(dialog.findChildren<DlgSettingsPanel *>().size(), 1);
                },
                request);
        };
        // The index is the request number, so the order must follow the request values. Two
        // requests in a row lead to the same tab, hence the repeated title.
        const char *const titles[]
            = { "View", "Browser", "ToolBar", "ToolBar", "Tabs", "Auto correct", "Catalog", "Startup" };
        for (int request = 0; request < int(std::size(titles)); ++request)
            expect(request, titles[request]);
        // Accepting with another tab of the same page on show makes the next identical request
        // open that tab instead of the first choice. The loop above only cancels, so it leaves no
        // such memory behind.
        runSettings(
            QDialog::Accepted, [](DlgSettings &dialog) { showRow(dialog, "Sidecar"); }, DlgSettings::BrowserRequest);
        expect(DlgSettings::BrowserRequest, "Sidecar");
    }

    void filterSearchesPagesThatWereNeverShown()
    {
        runSettings(QDialog::Rejected, [](DlgSettings &dialog) {
            // Written in capitals to show that case does not matter. No page but the current one
            // has been opened yet, so the match must come from pages not shown so far.
            control<QLineEdit>(dialog, "leFilter")->setText("CHECKBOARD");
            QStringList visible;
            for (int row = 0; row < pageList(dialog)->count(); ++row) {
                if (!pageList(dialog)->isRowHidden(row))
                    visible << pageList(dialog)->item(row)->text();
            }
            QCOMPARE(visible, QStringList{ "View" });
            // While the current row is filtered out no page is titled, and clearing the filter
            // brings the former one back.
            QCOMPARE(control<QLabel>(dialog, "title")->text(), "");
            control<QLineEdit>(dialog, "leFilter")->clear();
            QCOMPARE(control<QLabel>(dialog, "title")->text(), "Startup");
            control<QLineEdit>(dialog, "leFilter")->setText("CHECKBOARD");
            // Return in the filter has to go to the match, not press a default button and close
            // the dialog.
            QTest::keyClick(control<QLineEdit>(dialog, "leFilter"), Qt::Key_Return);
            QVERIFY(dialog.isVisible());
            QCOMPARE(control<QLabel>(dialog, "title")->text(), "View");
        });
    }

    void previewEndsWithCancel()
    {
        // Lives outside the callback because the second signal arrives when the dialog is
        // rejected, after the callback has returned. The 33 is the preview of the edit and the 10
        // restores the padding from before.
        QList<int> announced;
        runSettings(QDialog::Rejected, [&](DlgSettings &dialog) {
            connect(&dialog, qOverload<const MyThumbSettings &>(&DlgSettings::settingsChanged), this,
                [&](const MyThumbSettings &settings) { announced << settings.appearance.thumbPadding; });
            showRow(dialog, "Appearance");
            control<QSpinBox>(dialog, "sbPadding")->setValue(33);
        });
        QCOMPARE(announced, QList<int>({ 33, 10 }));
    }

    void themeColorsOutliveEarlierPages()
    {
        const MessageLog messages;
        runSettings(QDialog::Accepted, [](DlgSettings &dialog) {
            // These pages are built under the old theme and keep their own color controls.
            // Accepting must not let them write the old colors over those of the theme chosen
            // afterwards.
            for (const char *row : { "Browser", "Appearance", "View", "General" })
                showRow(dialog, row);
            control<QComboBox>(dialog, "cbTheme")->setCurrentText("Dark");
        });
        // The colors are copied and the default theme is put back before comparing, because a
        // failed QCOMPARE leaves the function at once and the tests that follow would run in the
        // dark theme.
        const QColor canvas = MyThumbSettings::instance()->prevBackColor,
                     full = ViewSettings::instance()->fullBackColor;
        const QColor cell = MyThumbSettings::instance()->appearance.thumbBackColor;
        applyTheme(Theme::Default);
        QCOMPARE(canvas, QColor(55, 55, 55));
        QCOMPARE(cell, QColor(38, 38, 38));
        QCOMPARE(full, QColor(55, 55, 55));
    }

    void autoCorrectRowsStayTogether()
    {
        // Unsorted on purpose: the dialog has to show the keys as a, b, c, d.
        const AutoCorrectManager::Table table{ { "d", "4" }, { "b", "2" }, { "a", "1" }, { "c", "3" } };
        AutoCorrectManager::instance()->setEntries(table);
        const MessageLog messages;
        runSettings(
            QDialog::Accepted,
            [](DlgSettings &dialog) {
                auto list = control<QTableWidget>(dialog, "twList");
                for (int row = 0; row < 4; ++row)
                    QCOMPARE(list->item(row, 0)->text(), QString("abcd"[row]));
                // Row 4 is the blank line after the four entries. Filling in the key may move the
                // row, so its place is asked from the item before the second cell is set; a fixed
                // row 4 could split the pair.
                auto key = new QTableWidgetItem("Ab");
                list->setItem(4, 0, key);
                list->setItem(key->row(), 1, new QTableWidgetItem("new"));
                // A new blank line must be at the end again.
                QVERIFY(!list->item(list->rowCount() - 1, 0));
                // Looked up by text for the same reason. The saved table then lacks "c" and holds
                // the new key in lower case, still paired with "new".
                list->selectRow(list->findItems("c", Qt::MatchExactly).first()->row());
                control<QPushButton>(dialog, "pbDel")->click();
            },
            DlgSettings::AutoCorrectRequest);
        restart();
        QCOMPARE(AutoCorrectManager::instance()->table(),
            AutoCorrectManager::Table({ { "a", "1" }, { "ab", "new" }, { "b", "2" }, { "d", "4" } }));
    }

    void labelLinesKeepTheirColorsAndTexts()
    {
        // A reference to the live record, so the check after cancelling sees whether the dialog
        // wrote to it.
        ThumbAppearance &before = MyThumbSettings::instance()->appearance;
        // The entry 500 is dropped together with its red, which leaves 1 with black and 55 without
        // a color. Row 1 is then 55, and moving it up gives 55, 1 with the colors swapped alike.
        before.thumbLabels = { 500, 1, 55 };
        before.labelColors = { Qt::red, Qt::black, {} };
        const auto edit = [](DlgSettings &dialog) {
            showRow(dialog, "Labels");
            control<QListWidget>(dialog, "lwThumbLabel")->setCurrentRow(1);
            control<QLineEdit>(dialog, "leCustomLabel")->setText("{Width}");
            control<QToolButton>(dialog, "pbLabelUp")->click();
        };
        runSettings(QDialog::Rejected, edit);
        QCOMPARE(before.customLabels, ThumbAppearance().customLabels);
        runSettings(QDialog::Accepted, edit);
        restart();
        const ThumbAppearance &after = MyThumbSettings::instance()->appearance;
        QCOMPARE(after.thumbLabels, QVector<int>({ 55, 1 }));
        QCOMPARE(after.labelColors, QVector<QColor>({ {}, Qt::black }));
        QCOMPARE(after.customLabels[1], "{Width}");
    }

    void typedExtensionsMatchInAnyCase()
    {
        runSettings(QDialog::Accepted, [](DlgSettings &dialog) {
            showRow(dialog, "Custom filter");
            // Commas and repeated spaces both separate. The result is in lower case, sorted and
            // ends with a space: "flac mp3 ogg ".
            control<QTableWidget>(dialog, "twFilelist")->item(1, 4)->setText("MP3,ogg  flac");
            showRow(dialog, "Label colors");
            // Sent as key presses because setText() would bypass a validator. "A,BC" must end up
            // as the extension "abc".
            QTest::keyClicks(control<QLineEdit>(dialog, "leFileExt"), "A,BC");
            control<MyColorButton>(dialog, "cpFileBackColor")->setCurrentColor(Qt::green);
            control<QPushButton>(dialog, "pbFileAdd")->click();
        });
        restart();
        QCOMPARE(FileTypeManager::instance()->extensions(FileTypeManager::Audio), "flac mp3 ogg ");
        QCOMPARE(MyThumbSettings::instance()->appearance.formatColor("abc", -1).backColor, QColor(Qt::green));
    }

    void editedCompanionRuleRefreshesTheLists()
    {
        // Counted across both dialogs. The first accept changes the rule and asks for one update;
        // the second enters the same text, so the count must stay at 1.
        int requests = 0;
        const auto edit = [&](DlgSettings &dialog) {
            connect(&dialog, &DlgSettings::filesUpdateRequested, [&] { ++requests; });
            showRow(dialog, "Companion files");
            control<QTableWidget>(dialog, "twCompanion")->item(3, 1)->setText("exf;txt");
        };
        runSettings(QDialog::Accepted, edit);
        QCOMPARE(CompanionFiles::instance()->rules()[3].second, "exf;txt");
        QCOMPARE(requests, 1);
        runSettings(QDialog::Accepted, edit);
        QCOMPARE(requests, 1);
    }

    void defaultLabelNameReplacesACustomOne()
    {
        // Set in the live record before the dialog opens, so the edit has an own name to replace.
        MyThumbSettings::instance()->metadataOptions.colorLabels[2].label = "Office";
        runSettings(QDialog::Accepted, [](DlgSettings &dialog) {
            showRow(dialog, "Color labels");
            control<QLineEdit>(dialog, "leLabel2")->setText("Work");
        });
        QCOMPARE(MyThumbSettings::instance()->labelName(2), "Work");
    }

    void ownKeysMoveWithTheFolderForOtherFiles()
    {
        const QTemporaryDir folder;
        // The key is set in the manager only, while the folder for the other files is prepared but
        // not yet in use. The dialog then has to switch to it and carry the key along.
        ShortcutManager::instance()->setKeys({}, { { "cmd_fileLast", QKeySequence("Ctrl+J") } });
        ShortcutManager::instance()->fileName = "default.keys";
        AppSettings::instance()->otherFolder = folder.path();
        runSettings(QDialog::Accepted, [](DlgSettings &dialog) {
            // Showing this page first means it exists when the dialog is accepted with the new
            // folder.
            showRow(dialog, "Shortcuts");
            showRow(dialog, "Paths");
            control<QComboBox>(dialog, "cbOther")->setCurrentText("Custom");
        });
        restart();
        QCOMPARE(AppSettings::instance()->userDataFolder(), folder.path() + '/');
        QCOMPARE(ShortcutManager::instance()->shortcut("MenuView", "cmd_fileLast"), QKeySequence("Ctrl+J"));
    }

    void catalogMovesOnlyWhereItCanBeWritten()
    {
        const QTemporaryDir root;
        // A regular file stands where the path needs a folder, so "file/catalog/" cannot be
        // created.
        QVERIFY(testing::writeFile(root.filePath("file"), "in the way"));
        const QByteArray oldCatalog = CDB::instance()->mainPath;
        const auto moveTo = [](const QString &folder) {
            AppSettings::instance()->dbFolder = folder;
            runSettings(QDialog::Accepted, [](DlgSettings &dialog) {
                showRow(dialog, "Paths");
                control<QComboBox>(dialog, "cbDb")->setCurrentText("Custom");
            });
        };
        const MessageLog messages;
        moveTo(root.filePath("file/catalog/"));
        // The failed move gives one message and keeps both the place setting and the open catalog.
        // After the second move the count is still 1, so that one went through silently.
        QCOMPARE(messages.texts.size(), 1);
        QCOMPARE(AppSettings::instance()->dbFlag, AppOptions::UserFolder);
        QCOMPARE(CDB::instance()->mainPath, oldCatalog);

        moveTo(root.filePath("catalog/"));
        QCOMPARE(messages.texts.size(), 1);
        QCOMPARE(CDB::instance()->mainPath, root.filePath("catalog/Lumora.db").toUtf8());
        // Closed before root is destroyed, which deletes the folder that holds the open catalog.
        CDB::closeGlobal(CDB::instance());
    }

    // Each catalog has its own numbers for the same files.
    void openListsFollowToAnotherCatalog()
    {
        QTemporaryDir root;
        const QString photos = root.filePath("photos/");
        for (const char *name : { "a", "b", "c" })
            QVERIFY(testing::writeFile(photos + name, name));
        catalogSettings().excludeRemovable = false;
        AppSettings::instance()->dbFolder = root.filePath("catalog/");
        const auto rate = [&](const QString &name, int stars) {
            CDB::instance()->setRating(photos + name, stars, 1, QDateTime::currentDateTime());
        };
        // Joins the ratings of a, b and c into one string, with -1 for a file that has none in the
        // current catalog.
        const auto ratings = [&] {
            QString text;
            for (const char *name : { "a", "b", "c" })
                text += QString::number(CDB::instance()->getRating(CDB::instance()->getImageId(photos + name)));
            return text;
        };
        const auto choosePlace = [](const char *place) {
            // Lives for this call only. The handler is set up before the dialog runs, because the
            // question appears while the dialog is being accepted.
            QObject scope;
            testing::whenShown<QMessageBox>(&scope, [](QMessageBox *box) {
                for (QAbstractButton *button : box->buttons()) {
                    if (button->text() == "The one there")
                        button->click();
                }
            });
            runSettings(QDialog::Accepted, [=](DlgSettings &dialog) {
                showRow(dialog, "Paths");
                control<QComboBox>(dialog, "cbDb")->setCurrentText(place);
            });
        };

        // Fills two catalogs with different files in a different order: c and b in the custom one,
        // then a, b and c in the user's. The model is opened on the second, so after the switch it
        // must look up the numbers of its files again.
        CDB::instance()->open();
        choosePlace("Custom");
        rate("c", 3);
        rate("b", 2);
        choosePlace("User (System)");
        CDB::instance()->emptyDatabase(false, true);
        rate("a", 1);
        rate("b", 1);
        rate("c", 1);

        ItemModel model;
        model.openFolder(photos);
        choosePlace("Custom");
        QCOMPARE(CDB::instance()->mainPath, root.filePath("catalog/Lumora.db").toUtf8());
        model.setRating({ model.findRow("b") }, 5);
        // Reads as -1, 5, 3: a is unknown to this catalog, b went from 2 to 5 through the model,
        // and c keeps its 3. A number left from the other catalog could have rated the wrong file.
        QCOMPARE(ratings(), "-153");
        CDB::closeGlobal(CDB::instance());
    }

    void anEnabledCatalogIsOpened()
    {
        const auto enable = [](bool on) {
            runSettings(QDialog::Accepted, [=](DlgSettings &dialog) {
                showRow(dialog, "Catalog");
                control<QGroupBox>(dialog, "gbUseCatalog")->setChecked(on);
            });
        };
        CDB::instance()->open();
        enable(false);
        QVERIFY(!CDB::instance()->isConnected());
        int failures = 0;
        CDB::instance()->setFailureHandler([&](int) { ++failures; });
        // With the catalog switched off the write must reach the failure handler exactly once
        // instead of being dropped silently.
        CDB::instance()->setRating("/p/a", 3, 1, QDateTime::currentDateTime());
        QCOMPARE(failures, 1);
        enable(true);
        QVERIFY(CDB::instance()->isConnected());
        // The handler refers to a local variable, so it has to be removed before the function
        // ends.
        CDB::instance()->setFailureHandler({});
        CDB::closeGlobal(CDB::instance());
    }
};

// The class is declared in a source file, so the moc output has to be included after it.
TEST_CLASS(DlgSettingsTest)
#include "dlgsettings_test.moc"
