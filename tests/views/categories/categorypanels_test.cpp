/*
 * Drives the category panels with real widgets, models, a catalog and image files, then compares
 * what the user would see with what the database and the files hold. Before each test init()
 * builds a new catalog with three tags and two rated pictures. A typical path runs from select(),
 * which hands named files to a panel, through a tick, a typed word or a drop, to labelsOf() for
 * the catalog or XmpMetadata for the file. Saving and writing may finish later, so the tests poll
 * with the QTRY macros or call MarkWriter's finish() before they look. Dialogs block their caller,
 * so their answers are set up before the call that opens them.
 */
#include "core/appsettings.h"
#include "core/catalogsettings.h"
#include "core/mythumbsettings.h"
#include "items/categories/categorycompletermodel.h"
#include "items/categories/categorykeywords.h"
#include "items/categories/categorymanager.h"
#include "items/model/itemmimedata.h"
#include "items/model/itemmodelmanager.h"
#include "items/model/itemselectionmodel.h"
#include "items/operations/filewriters.h"
#include "items/operations/markwriter.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/catalog/catalogfixture.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "views/categories/albumcollection.h"
#include "views/categories/categorysetpanels.h"
#include "views/categories/categorysetpanelview.h"
#include "views/categories/categorysets.h"
#include "views/categories/categoryview.h"
#include "views/categories/dbfiltermodel.h"
#include "views/categories/dlgcategorysetssettings.h"
#include "views/categories/editabletags.h"
#include "views/categories/infocategorytreeview.h"
#include "views/categories/infocategoryview.h"
#include "widgets/diskanswer.h"

#include <QListWidget>
#include <QMessageBox>
#include <QScopedValueRollback>

class CategoryPanelsTest : public ModelTestBase {
    Q_OBJECT

    static void watch(QAbstractItemModel *model)
    {
        // The tester is a child of the model and so lives exactly as long. From here on, a wrong
        // signal or index from the model makes the running test fail.
        new QAbstractItemModelTester(model, QAbstractItemModelTester::FailureReportingMode::QtTest, model);
    }

    // Searches the whole tree from the first top row and returns the first hit, or an invalid
    // index if there is none, which tests use to show that an entry is gone. The match is on the
    // edit role and must be exact, so "Trip" does not find "trip 2".
    static QModelIndex entry(const QAbstractItemModel *model, const QString &label)
    {
        return model->match(model->index(0, 0), Qt::EditRole, label, 1, Qt::MatchExactly | Qt::MatchRecursive).value(0);
    }

    // Fills in and accepts the next dialog. Call it before the code that opens the dialog. The
    // handler is captured by value because it runs after this function has returned; an empty one
    // accepts the dialog as it came up.
    static void answerDialog(const std::function<void(QDialog *)> &fillIn)
    {
        testing::whenShown<QDialog>(qApp, [fillIn](QDialog *dialog) {
            fillIn(dialog);
            dialog->accept();
        });
    }

    // Bold ones with "*", italic ones with "/".
    static QString buttons(const QWidget *panel)
    {
        // Gives the buttons in layout order, such as "Dog/ Documents*". Bold is tested first, so a
        // button that is both bold and italic gets "*". The layout may hold nothing but tool
        // buttons, since the cast is not checked.
        QStringList texts;
        for (int i = 0; i < panel->layout()->count(); ++i) {
            const auto *button = static_cast<QToolButton *>(panel->layout()->itemAt(i)->widget());
            texts.append(button->text() + (button->font().bold() ? "*" : button->font().italic() ? "/" : ""));
        }
        return texts.join(' ');
    }

    // The file has to be in the list. One that the catalog does not know yet gives 0 or less.
    int imageId(const QString &name) const { return model->itemAt(model->findRow(name))->imageId(); }
    // The labels come in the database's order, not in that of assigning: Documents, Dog and
    // Animals ticked one after the other read "Animals Dog Documents".
    QString labelsOf(const QString &name) const { return db->getImagesTagLabels({ imageId(name) }).join(' '); }

    // Takes file names separated by spaces; an empty string leaves nothing selected. The panel is
    // told by hand at the end, and once that call returns, ticks made for the former files are
    // expected to be in the catalog.
    void select(const QString &names, InfoCategoryView &panel)
    {
        selection->clear();
        for (const QString &name : names.split(' ', Qt::SkipEmptyParts))
            selection->select(model->index(model->findRow(name)), QItemSelectionModel::Select);
        panel.ensureModel(SelectionSource(selection));
    }

    std::unique_ptr<CatalogFixture> catalog;
    std::unique_ptr<ItemModel> model;
    // Owned by the model, which deletes it, so it dangles as soon as the model is reset.
    ItemSelectionModel *selection = nullptr;
    CategoryManager *manager = nullptr;
    CDB *db = nullptr;
    // Ids of the tags that init() creates: Dog lies below Animals, Documents stands at the top
    // level.
    int animals = 0, dog = 0, documents = 0;

private slots:
    // The catalog has to exist before its tags, and the pictures before the list that shows them.
    // Tests rely on the uneven start: both files have one star, but just "a.png" has Dog.
    void init()
    {
        reset();
        catalog = std::make_unique<CatalogFixture>();
        db = catalog->db;
        manager = CategoryManager::instance();
        db->deleteAllTags();
        // The tags are changed directly in the database, so the manager has to be told, here and
        // again after the new ones are added.
        manager->updateModel();
        animals = db->addTag(-1, "Animals", 0, false, {}, {});
        dog = db->addTag(animals, "Dog", 0, false, {}, {});
        documents = db->addTag(-1, "Documents", 0, false, {}, {});
        manager->updateModel();

        for (const char *name : { "a.png", "b.png" })
            makePicture(name, 4, 4);
        model = opened();
        model->setRating({ model->findRow("a.png"), model->findRow("b.png") }, 1);
        model->assignCategory({ model->findRow("a.png") }, dog);
        selection = new ItemSelectionModel(model.get(), model.get());
        // Removes the whole settings group, so that the editor switched on by
        // theTagEditorAssignsTypedWords() does not carry over into other tests.
        AppSettings::instance()->settings().remove("Preview");
    }

    // The list goes first, and the selection with it, while the catalog it works on is still
    // there.
    void cleanup()
    {
        model.reset();
        catalog.reset();
    }

    // Each case gives a match mode, the typed text and the expected rows, with the parent in
    // brackets. A text that is no tag yet gets a row for creating it, as "do" does in mode 1,
    // while "DOG" finds Dog regardless of case and gets none. Mode 2 reads the text as a regular
    // expression, and a broken one such as "(" gives no rows at all. Neither does blank text.
    void completion()
    {
        const struct {
            int mode;
            const char *text, *rows;
        } cases[] = { { 1, "do", "do [Create New],Dog [Animals],Documents" }, { 0, "DOG", "Dog [Animals]" },
            { 0, "o", "" }, { 1, "  ", "" }, { 2, "^a.*s$", "^a.*s$ [Create New],Animals" }, { 2, "(", "" } };
        CategoryCompleterModel matches;
        for (const auto &c : cases) {
            matches.matchMode = c.mode;
            matches.setCategories(c.text, true);
            QCOMPARE(matches.stringList().join(','), c.rows);
        }
        // Without the row for creating, and with Animals left out, row 0 is Documents. Dog begins
        // with "do" as well but is left out together with its parent.
        matches.setCategories("do", false, { animals });
        QCOMPARE(CategoryCompleterModel::nodeAt(matches.index(0))->tagId, documents);
    }

    // Runs once for each place the categories can take in the tree. Each pass has to remove its
    // albums again, because the next one expects "Trip" to land in row 0.
    void filterModelFollowsChanges()
    {
        for (bool first : { false, true }) {
            DBFilterModel filter(nullptr, first);
            QCOMPARE(filter.addAlbum("Trip").row(), 0);
            watch(&filter);
            // Two steps up from Dog, past Animals, is the section of the categories. It is row 5,
            // or row 0 if it comes first, and in that case the albums move down from row 4 to row
            // 5.
            QCOMPARE(entry(&filter, "Dog").parent().parent().row(), first ? 0 : 5);
            QCOMPARE(entry(&filter, "Trip").parent().row(), first ? 5 : 4);
            QVERIFY(filter.setData(filter.addAlbum("New"), "Home"));
            // A name that another album has is refused, and the album stays "Home".
            QVERIFY(!filter.setData(entry(&filter, "Home"), "Trip"));
            {
                DBFilterModel otherTab;
                QVERIFY(entry(&otherTab, "Home").isValid());
                // "Trip" is taken whatever the case, so the new album becomes "trip 2". It is
                // deleted at once, and the other model must not keep it.
                filter.deleteAlbum(filter.addNewAlbum("trip"));
                QCOMPARE(entry(&otherTab, "trip 2"), QModelIndex());
                // Each model renames an album under the name the other has just given it, which
                // works only if both follow the change.
                QVERIFY(otherTab.setData(entry(&otherTab, "Home"), "Away"));
                QVERIFY(filter.setData(entry(&filter, "Away"), "Home"));
                // The first "New" was renamed to "Home", so the name is free again and gets no
                // number.
                QCOMPARE(otherTab.addNewAlbum("New").data().toString(), "New");
                otherTab.deleteAlbum(entry(&otherTab, "New"));
            }
            filter.deleteCategory(filter.addCategory({}, "Birds"));
            for (const char *name : { "Trip", "Home" })
                filter.deleteCategory(entry(&filter, name));
            QVERIFY(db->getAlbums().isEmpty());

            // Two names, then one, then none: the rows below "People" have to shrink as well as
            // grow. The old names are deleted before the new ones are stored, and the model is
            // told by hand because the database was changed directly.
            for (const QStringList &people : { QStringList{ "Ann", "Bob" }, { "Bob" }, QStringList() }) {
                db->deleteImageProp(imageId("a.png"), CDB::personNames);
                db->setImageProp(imageId("a.png"), CDB::personNames, people);
                filter.onFaceModelHasChanged();
                QCOMPARE(filter.rowCount(entry(&filter, "People")), people.size());
            }
        }
    }

    // Sends real mouse events to the tree and checks the request that each one leads to. The view
    // has to be expanded, shown and high enough, since a click needs the place of its row on
    // screen.
    void clicksBecomeRequests()
    {
        CategoryView view(nullptr, true);
        view.resize(300, 700);
        view.expandAll();
        view.show();
        QList<CatalogRequest> requests;
        connect(&view, qOverload<const CatalogRequest &>(&CategoryView::selectionChanged),
            [&](const CatalogRequest &request) { requests.append(request); });
        const auto click = [&](const char *label, Qt::KeyboardModifier key, Qt::MouseButton button = Qt::LeftButton) {
            const QModelIndex index = entry(view.model(), label);
            // Scrolling comes first because the rectangle is in viewport coordinates and changes
            // with the scroll position.
            view.scrollTo(index);
            QTest::mouseClick(view.viewport(), button, key, view.visualRect(index).center());
        };

        view.setMode(2);
        click("Animals", Qt::NoModifier, Qt::RightButton);
        QVERIFY(requests.isEmpty());
        click("Animals", Qt::NoModifier);
        click("Dog", Qt::AltModifier);
        view.setMatchAll();
        // One request each for the click, the Alt click, which excludes, and the switch to
        // matching all. Setting the mode and the right click before them sent none.
        QCOMPARE(requests.size(), 3);
        QCOMPARE(requests.last().tagIds, QList<int>{ animals });
        QCOMPARE(requests.last().excludedTagIds, QList<int>{ dog });
        QVERIFY(requests.last().matchAll && requests.last().mode == 2);

        // Opens the context menu on a row and triggers its last action if that is an enabled
        // "Exclude". Returns whether it was, so a false result means that the row could not be
        // excluded.
        const auto exclude = [&](const char *label) {
            const QPoint place = view.visualRect(entry(view.model(), label)).center();
            QContextMenuEvent request(QContextMenuEvent::Mouse, place, view.viewport()->mapToGlobal(place));
            QApplication::sendEvent(view.viewport(), &request);
            const auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            QAction *action = menu ? menu->actions().last() : nullptr;
            const bool enabled = action && action->text() == "Exclude" && action->isEnabled();
            if (enabled)
                action->trigger();
            // Deleted by hand so that the next call does not find this menu still open as the
            // active pop-up.
            delete menu;
            return enabled;
        };
        // Dog is excluded by now, so the same action takes that back and the list of excluded tags
        // becomes empty.
        QVERIFY(exclude("Dog"));
        QVERIFY(requests.last().excludedTagIds.isEmpty());
        QVERIFY(!exclude("Animals")); // nothing would be left to show
        QVERIFY(exclude("Dog"));
        QCOMPARE(requests.last().excludedTagIds, QList<int>{ dog });

        click("Tag (0)", Qt::ControlModifier);
        QVERIFY(requests.last().tagged && requests.last().excludedTagIds == QList<int>{ dog }); // it is still red
        // "All" replaces the whole selection even with Ctrl held, the excluded Dog included, so
        // one row remains selected.
        click("All", Qt::ControlModifier);
        QCOMPARE(requests.last().kind, CatalogRequest::AllImages);
        QCOMPARE(view.selectionModel()->selectedIndexes().size(), 1);
        // Going from "All" to Animals drops one row and adds another, yet it must send a single
        // request and not one for each step.
        const int soFar = requests.size();
        click("Animals", Qt::ControlModifier);
        QCOMPARE(requests.size(), soFar + 1);
        QCOMPARE(requests.last().tagIds, QList<int>{ animals });
    }

    // The model is built before the label changes and gets no signal, so the search succeeds only
    // if the label is read from the settings when asked for. The ampersand has to come through
    // unchanged.
    void renamedLabelsAreFoundByTheirNewNames()
    {
        DBFilterModel filter;
        QString &name = MyThumbSettings::instance()->metadataOptions.colorLabels[1].label;
        const QString before = std::exchange(name, "R&D");
        QVERIFY(entry(&filter, "R&D").isValid());
        name = before;
    }

    // The filter model is bound to one list while the first drag comes from another. The stars
    // must go to the dragged file and not to one of the bound list, so "a.png" keeps its 1.
    void aDragFromAnotherListRatesItsOwnFiles()
    {
        make("other/");
        makePicture("other/x.png", 4, 4);
        ItemModel other;
        other.openFolder(folder + "other/");
        DBFilterModel filter;
        filter.setItemModel(model.get());
        // Rows below "Rating" count from 0, so row 3 stands for four stars. The two -1 in the
        // drops mean onto the entry itself, not between rows.
        const QModelIndex fourStars = filter.index(3, 0, entry(&filter, "Rating"));

        std::unique_ptr<QMimeData> drag(other.mimeData({ other.index(other.findRow("x.png")) }));
        filter.dropMimeData(drag.get(), Qt::CopyAction, -1, -1, fourStars);
        QCOMPARE(catalog->ratingOf(folder + "other/x.png"), 4);
        QCOMPARE(catalog->ratingOf(folder + "a.png"), 1);

        // A drag from the bound list itself must show in the list's own item as well.
        drag.reset(model->mimeData({ model->index(model->findRow("b.png")) }));
        filter.dropMimeData(drag.get(), Qt::CopyAction, -1, -1, fourStars);
        QCOMPARE(model->itemAt(model->findRow("b.png"))->rating(), 4);
    }

    void collectionsGoOutAndComeBack()
    {
        // Has an accent, a space, "#", a backslash and "%20", which would not survive if the path
        // were encoded or decoded as a URL on one side only.
        const QString odd = folder + "é #1\\%20.png";
        QVERIFY(testing::writeFile(odd, "x"));
        QVERIFY(writeAlbumCollection(folder + "Holidays.filelist", { odd, folder + "missing.png" }));
        DBFilterModel filter;
        // The album is named after the file, "Holidays". The path that does not exist is left out,
        // so the export afterwards holds one file.
        QVERIFY(filter.importCollection(folder + "Holidays.filelist"));
        QVERIFY(filter.exportCollection(db->getAlbumId("Holidays"), folder + "out.filelist"));
        QCOMPARE(readAlbumCollection(folder + "out.filelist"), QStringList{ odd });
        // The folder does not exist, so the failed write has to be reported.
        QVERIFY(!filter.exportCollection(db->getAlbumId("Holidays"), folder + "nowhere/out.filelist"));
    }

    // Ticks belong to the files that were selected when they were made, even if the selection
    // changes before they are saved.
    void ticksAreSavedToTheFilesTheyWereMadeFor()
    {
        InfoCategoryView panel;
        // No files have been handed to the panel yet, so there is nothing to tick for and the call
        // says so.
        QVERIFY(!panel.toggleCategories({ dog }, true));
        select("a.png b.png", panel);
        QAbstractItemModel *tree = panel.treeView()->model();
        watch(tree);
        // "a.png" has Dog and "b.png" does not.
        QCOMPARE(entry(tree, "Dog").data(Qt::CheckStateRole).toInt(), Qt::PartiallyChecked);

        select("b.png", panel);
        QTest::keyClicks(panel.entryLine(), "Documents");
        QTest::keyClick(panel.entryLine(), Qt::Key_Return); // while the pop-up offers rows
        // Leaving "b.png" has to save Documents to it alone; "a.png", selected earlier, keeps just
        // Dog.
        select("", panel);
        QCOMPARE(labelsOf("b.png"), "Documents");
        QCOMPARE(labelsOf("a.png"), "Dog");
        // Without files there is no check state at all, which is different from an unchecked box.
        QVERIFY(!entry(tree, "Dog").data(Qt::CheckStateRole).isValid());
        QTest::keyClicks(panel.entryLine(), "Documents");
        QTest::keyClick(panel.entryLine(), Qt::Key_Return);
        QCOMPARE(panel.entryLine()->text(), "Documents"); // it could not be assigned
    }

    // Checks both directions: a tick in the panel reaches the catalog, and a category assigned
    // through the list shows up as a tick. Both may take a moment, hence the polling.
    void ticksAndTheCatalogFollowEachOther()
    {
        InfoCategoryView panel;
        select("b.png", panel);
        panel.setCategory(documents, true);
        QTRY_COMPARE(labelsOf("b.png"), "Documents");

        model->assignCategory({ model->findRow("b.png") }, dog);
        QTRY_COMPARE(entry(panel.treeView()->model(), "Dog").data(Qt::CheckStateRole).toInt(), Qt::Checked);

        QVERIFY(testing::writeFile(folder + "b.xmp", "x"));
        model->openFolder(folder);
        // The sidecar file does not count. Otherwise Dog would be partially checked, since "b.xmp"
        // does not have it, and Animals would be assigned to it below.
        select("b.png b.xmp", panel);
        QCOMPARE(entry(panel.treeView()->model(), "Dog").data(Qt::CheckStateRole).toInt(), Qt::Checked);
        panel.setCategory(animals, true);
        QTRY_COMPARE(labelsOf("b.png"), "Animals Dog Documents");
        QCOMPARE(labelsOf("b.xmp"), "");
    }

    // The file holds Beach, but the catalog has not read it yet. Saving the tick must add
    // Documents to what is in the file and not replace it.
    void aFileThatIsTickedBeforeItIsReadKeepsItsKeywords()
    {
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        options.exportKeywords = true;
        makePicture("new.jpg", 4, 4);
        QVERIFY(writeXmpFieldsToFile(folder + "new.jpg", { { "HierarchicalKeyword", "Beach" } }, 0, options));
        model->openFolder(folder);

        InfoCategoryView panel;
        select("new.jpg", panel);
        QVERIFY(imageId("new.jpg") <= 0);
        QVERIFY(panel.toggleCategories({ documents }, true));
        // Comes right after the tick, which has to survive it.
        emit manager->itemsCountChecked(); // for an earlier change
        // At once: a command that reads the files next would else take the tick back.
        QTRY_COMPARE(XmpMetadata(folder + "new.jpg").value("dc.subject"), "Beach, Documents");
        // With thumbnails on, the file gets read and Beach reaches the catalog, next to the
        // Documents that was ticked before.
        model->setThumbnailsEnabled(true);
        QTRY_COMPARE(labelsOf("new.jpg"), "Documents Beach");
    }

    // Both ways of loading an item have to notice that the file has changed.
    void aFileThatIsReadWhileItIsWrittenIsReadAgain_data()
    {
        QTest::addColumn<bool>("thumbnails");
        QTest::newRow("thumbnails") << true;
        QTest::newRow("details") << false;
    }

    void aFileThatIsReadWhileItIsWrittenIsReadAgain()
    {
        QFETCH(bool, thumbnails);
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        options.exportKeywords = true;
        makePicture("new.jpg", 4, 4);
        model->openFolder(folder);
        const int row = model->findRow("new.jpg");
        // Written after the folder was listed, so what the list knows about the file is out of
        // date.
        QVERIFY(writeXmpFieldsToFile(folder + "new.jpg", { { "HierarchicalKeyword", "Beach" } }, 0, options));
        model->setThumbnailMode(thumbnails);
        model->setThumbnailsEnabled(true);
        // The item has to be loaded before the category is assigned; the test is about a file that
        // counts as read already.
        QTRY_VERIFY(model->itemAt(row)->isLoaded(thumbnails));

        model->assignCategory({ row }, documents);
        QTRY_COMPARE(labelsOf("new.jpg"), "Documents Beach");
    }

    // Empties the catalog under an open list. Rating "a.png" has to create its entry again, with 3
    // stars. After the reload "b.png", which has no entry, must lose its old star and its id
    // instead of keeping stale ones.
    void listsOutliveTheirCatalogEntries()
    {
        db->emptyDatabase(false, true);
        model->setRating({ model->findRow("a.png") }, 3);
        QCOMPARE(catalog->ratingOf(folder + "a.png"), 3);

        ItemModelManager::instance()->reloadCatalogEntries();
        QCOMPARE(model->itemAt(model->findRow("a.png"))->rating(), 3);
        QCOMPARE(model->itemAt(model->findRow("b.png"))->rating(), 0);
        QCOMPARE(imageId("b.png"), -1);
    }

    // Takes one category through the dialogs: created by typing, renamed and moved, refused a
    // taken name, and at last Dog merged into another.
    void categoriesAreCreatedEditedAndMerged()
    {
        InfoCategoryView panel;
        select("b.png", panel);
        QAbstractItemModel *tree = panel.treeView()->model();
        watch(tree);
        answerDialog([](QDialog *) {});
        panel.assignTyped("Cat");
        // Saves at once, so the label can be compared without waiting.
        panel.checkAndSave();
        QCOMPARE(labelsOf("b.png"), "Cat");

        answerDialog([](QDialog *dialog) {
            dialog->findChild<QLineEdit *>("leLabel")->setText("Kitten");
            auto *parents = dialog->findChild<QComboBox *>("cbParent");
            // Return takes Animals as the parent. Escape closes the second pop-up without taking
            // Documents, so Kitten has to end up below Animals.
            for (const auto &[name, key] : { std::pair("Animals", Qt::Key_Return), { "Documents", Qt::Key_Escape } }) {
                parents->showPopup();
                parents->view()->setCurrentIndex(entry(parents->model(), name));
                QTest::keyClick(parents->view(), key);
            }
        });
        manager->editCategory(&panel, entry(tree, "Cat"));

        // A neighbour's name keeps the window open.
        bool stayedOpen = false;
        // Kitten and Dog are both below Animals, so the name is refused with a message. Its answer
        // is set up before accept(), which does not return until the message is closed. Visibility
        // is noted in here, before reject() closes the window and lets editCategory() return.
        testing::whenShown<QDialog>(qApp, [&](QDialog *dialog) {
            dialog->findChild<QLineEdit *>("leLabel")->setText("Dog");
            testing::whenShown<QMessageBox>(dialog, [](QMessageBox *box) { box->accept(); });
            dialog->accept();
            stayedOpen = dialog->isVisible();
            dialog->reject();
        });
        manager->editCategory(&panel, entry(tree, "Kitten"));
        QVERIFY(stayedOpen);
        QCOMPARE(entry(tree, "Kitten").parent().data().toString(), "Animals");
        QCOMPARE(db->getTagParent(db->getTagIdByLabel("Kitten")), animals);

        // The top entry "Categories" is no target to merge into, so the first pass leaves Dog as
        // it was for the second one. In the dialog the category being merged has no flags and
        // cannot be chosen, while its parent can.
        for (const QString target : { "Categories", "Documents" }) {
            answerDialog([=](QDialog *dialog) {
                auto *view = dialog->findChild<QTreeView *>();
                QVERIFY(entry(view->model(), "Animals").flags() && !entry(view->model(), "Dog").flags());
                view->setCurrentIndex(entry(view->model(), target));
            });
            manager->mergeCategories(&panel, { entry(tree, "Dog") });
            QCOMPARE(labelsOf("a.png"), target == "Documents" ? target : "Dog");
        }
    }

    // Also where the user keeps categories out of his files by now: the old one would come back from there.
    void mergingReplacesTheKeyword_data()
    {
        QTest::addColumn<bool>("stillExports");
        QTest::newRow("exported") << true;
        QTest::newRow("asked") << false;
    }

    void mergingReplacesTheKeyword()
    {
        QFETCH(bool, stillExports);
        // Restores the setting on leaving the test, also when a failed comparison returns early.
        const QScopedValueRollback<bool> exports(MyThumbSettings::instance()->metadataOptions.exportKeywords, true);
        const QString path = model->itemAt(model->findRow("a.png"))->filePath();
        model->assignCategory({ model->findRow("a.png") }, dog);
        MarkWriter::instance()->finish();
        QCOMPARE(XmpMetadata(path).values("lr.hierarchicalSubject"), QStringList("Animals|Dog"));

        MyThumbSettings::instance()->metadataOptions.exportKeywords = stillExports;
        InfoCategoryView panel;
        select("a.png", panel);
        const auto *tree = panel.findChild<QTreeView *>()->model();
        // Ties the message handler to this test. In the "exported" run it is not needed, and it
        // must not wait on for a message of a later test.
        QObject scope;
        answerDialog([&](QDialog *dialog) {
            auto *view = dialog->findChild<QTreeView *>();
            view->setCurrentIndex(entry(view->model(), "Documents"));
            // Set up while the dialog is still open, since the question follows once it is
            // accepted.
            testing::whenShown<QMessageBox>(&scope, [](QMessageBox *box) { box->button(QMessageBox::Yes)->click(); });
        });
        manager->mergeCategories(&panel, { entry(tree, "Dog") });
        MarkWriter::instance()->finish();
        QCOMPARE(XmpMetadata(path).values("dc.subject"), QStringList("Documents"));
        QVERIFY(!XmpMetadata(path).values("lr.hierarchicalSubject").contains("Animals|Dog"));
    }

    // Writes by hand the journal that an interrupted run would leave, and checks when it is worked
    // off, when it is kept and when it is dropped.
    void theNextStartWritesWhatWasLeft()
    {
        const QScopedValueRollback<bool> exports(MyThumbSettings::instance()->metadataOptions.exportKeywords, true);
        const QString path = model->itemAt(model->findRow("a.png"))->filePath();
        model->assignCategory({ model->findRow("a.png") }, dog);
        MarkWriter::instance()->finish();
        MyThumbSettings::instance()->metadataOptions.exportKeywords = false; // the old answer holds

        // As a program leaves it that was killed: "b.png" never had the keyword, "gone.png" is no more, and the last
        // one's drive is not there.
        const QString absent = "/media/nobody/stick/a.png";
        db->copyImage(path, absent);
        // The catalog has to agree with the journal, which replaces "Animals|Dog" by "Pets|Dog".
        db->moveTag(dog, db->addTag(-1, "Pets", 0, false, {}, {}));
        QVERIFY(QDir().mkpath(AppSettings::instance()->userDataFolder()));
        const QString journal = AppSettings::instance()->userDataFolder() + "keywords-killed.dat";
        // Order and types have to match what finishKeywordsInFiles() reads: a flag, a 32-bit
        // count, then for each file its stored path and three lists, the first with the old
        // keywords and the second with the new ones.
        const auto writeJournal = [&](const QStringList &files) {
            QByteArray list;
            QDataStream out(&list, QIODevice::WriteOnly);
            out << true << quint32(files.size());
            for (const QString &file : files)
                out << catalogSettings().toStoredPath(file) << QStringList("Animals|Dog") << QStringList("Pets|Dog")
                    << QStringList();
            return testing::writeFile(journal, list);
        };
        QVERIFY(writeJournal({ path }));
        // The object dies at the end of this statement. The work must then stop without losing the
        // journal, so that a later start can do it.
        finishKeywordsInFiles(std::make_unique<QObject>().get()); // a window that is closed at once
        QVERIFY(waitForReaders(testing::patienceMs));
        QVERIFY(QFile::exists(journal));

        // Hides the base class's folder and, unlike that one, has no slash at its end.
        const QString folder = QFileInfo(path).path();
        QVERIFY(writeJournal({ path, folder + "/b.png", folder + "/gone.png", absent }));
        finishKeywordsInFiles(this);
        QTRY_COMPARE(XmpMetadata(path).values("lr.hierarchicalSubject"), QStringList("Pets|Dog"));
        MarkWriter::instance()->finish();
        // The new keyword replaces the old one and is not added to a file that never had it.
        QCOMPARE(XmpMetadata(folder + "/b.png").values("lr.hierarchicalSubject"), QStringList());
        // The lock goes when the run is over. The journal stays because of the file on the absent
        // drive.
        QTRY_VERIFY(!QFile::exists(journal + ".lock"));
        QVERIFY(QFile::exists(journal));
        // Dog is below Animals again, so the journal no longer fits the catalog. It has to go now,
        // although the absent file was never reached.
        db->moveTag(dog, animals); // the user has taken it back
        finishKeywordsInFiles(this);
        QTRY_VERIFY(!QFile::exists(journal));
    }

    // As merging does. Who deletes a category is asked, and Return leaves the files alone.
    void filesFollowTheirCategory()
    {
        const QScopedValueRollback<bool> exports(MyThumbSettings::instance()->metadataOptions.exportKeywords, true);
        const QString path = model->itemAt(model->findRow("a.png"))->filePath();
        model->assignCategory({ model->findRow("a.png") }, dog);
        InfoCategoryView panel;
        select("a.png", panel);
        auto *tree = panel.findChild<InfoCategoryTreeView *>();
        // Events are handled first so that queued changes get to the writer, which then finishes
        // before the file is read.
        const auto paths = [&] {
            QCoreApplication::processEvents();
            MarkWriter::instance()->finish();
            return XmpMetadata(path).value("lr.hierarchicalSubject");
        };
        QCOMPARE(paths(), "Animals|Dog");
        // "|" separates the levels of a keyword, so a label must not contain it.
        QVERIFY(!tree->model()->setData(entry(tree->model(), "Dog"), "Dog|Puppy"));
        // Renaming a parent changes the keyword of each file that has one of its children.
        QVERIFY(tree->model()->setData(entry(tree->model(), "Animals"), "Pets"));
        QCOMPARE(paths(), "Pets|Dog");
        answerDialog([&](QDialog *dialog) {
            auto *view = dialog->findChild<QTreeView *>();
            view->setCurrentIndex(entry(view->model(), "Documents"));
        });
        manager->moveCategories(&panel, { entry(tree->model(), "Dog") });
        QCOMPARE(paths(), "Documents|Dog");

        for (const QMessageBox::StandardButton answer : { QMessageBox::No, QMessageBox::Yes }) {
            testing::whenShown<QMessageBox>(&panel, [&](QMessageBox *box) {
                // The second question, about the files, appears while the first click is being
                // handled, so its answer has to be ready before that click. Deletion is confirmed
                // in both passes; the second answer decides just about the files.
                testing::whenShown<QMessageBox>(&panel, [&](QMessageBox *second) {
                    QCOMPARE(second->defaultButton(), second->button(QMessageBox::No));
                    second->button(answer)->click();
                });
                box->button(QMessageBox::Yes)->click();
            });
            QVERIFY(manager->confirmDeletion(&panel, "Delete", "Delete?", { dog }));
            QCOMPARE(paths(), answer == QMessageBox::No ? "Documents|Dog" : "");
        }
    }

    // In all lists of faces, if the user wants it: a flower may have a person's name.
    void facesFollowTheirCategory()
    {
        const QScopedValueRollback<bool> exports(MyThumbSettings::instance()->metadataOptions.exportKeywords, true);
        const QString path = model->itemAt(model->findRow("a.png"))->filePath();
        // Stores the faces in two lists, one with Dog and Dogan and one with Dog. Dogan shows that
        // whole names are compared and not their beginnings.
        const auto addFaces = [](XmpMetadata &xmp) {
            xmp.changeFaces(
                { { {}, { 0, { 0.1, 0.1, 0.2, 0.2 }, "Dog" } }, { {}, { 0, { 0.6, 0.1, 0.2, 0.2 }, "Dogan" } } },
                { 4, 4 });
            // The array has to exist before its first item gets a value; XMP counts items from 1.
            xmp.applyEdits({ { "MP.RegionInfo/MPRI:Regions", XmpEdit::CreateArray, {} } });
            xmp.setValue("MP.RegionInfo/MPRI.Regions[1]/MPReg.PersonDisplayName", "Dog");
        };
        QVERIFY(writeRegions(path, addFaces, MyThumbSettings::instance()->metadataOptions) == Written::Metadata);
        db->setImageProp(imageId("a.png"), CDB::personNames, { "Dog", "Dogan" });
        model->assignCategory({ model->findRow("a.png") }, dog);
        InfoCategoryView panel;
        select("a.png", panel);
        auto *tree = panel.findChild<InfoCategoryTreeView *>()->model();
        // Renames a category and returns five parts: both names of the first face list, the name
        // in the second list, the keyword, and the catalog's names joined by "+". A refused
        // renaming gives an empty string.
        const auto namesAfter = [&](const char *former, const char *name) {
            if (!tree->setData(entry(tree, former), name))
                return QString();
            QCoreApplication::processEvents();
            MarkWriter::instance()->finish();
            const XmpMetadata xmp(path);
            return QStringList{ xmp.regions().value(0).name, xmp.regions().value(1).name,
                xmp.value("MP.RegionInfo/MPRI.Regions[1]/MPReg.PersonDisplayName"), xmp.value("dc.subject"),
                db->getImageProp(imageId("a.png"), CDB::personNames).join('+') }
                .join(' ');
        };
        for (const QMessageBox::StandardButton answer : { QMessageBox::No, QMessageBox::Yes }) {
            QObject scope;
            testing::whenShown<QMessageBox>(&scope, [&](QMessageBox *box) { box->button(answer)->click(); });
            // After No just the fourth part, the keyword, becomes Rex. After Yes the faces and the
            // catalog follow, and Dogan stays.
            QCOMPARE(namesAfter("Dog", "Rex"),
                answer == QMessageBox::No ? "Dog Dogan Dog Rex Dog+Dogan" : "Rex Dogan Rex Rex Rex+Dogan");
            // Puts Dog back for the next pass. No face is called Rex at this point, so no question
            // is expected.
            if (answer == QMessageBox::No)
                QCOMPARE(namesAfter("Rex", "Dog"), "Dog Dogan Dog Dog Dog+Dogan");
        }
    }

    // Deleting Animals would take one category below it, Dog, and one file, "a.png", would lose a
    // category. Return has to choose the answer that deletes nothing.
    void deletingTellsWhatGoes()
    {
        InfoCategoryView panel;
        select("a.png", panel);
        auto *tree = panel.findChild<InfoCategoryTreeView *>();
        tree->setCurrentIndex(entry(tree->model(), "Animals"));
        QString text;
        testing::whenShown<QMessageBox>(&panel, [&](QMessageBox *box) {
            text = box->text();
            QTest::keyClick(box, Qt::Key_Return);
        });
        tree->deleteCurrent();
        QVERIFY2(text.endsWith("too: 1\nFiles that will lose a category: 1"), qPrintable(text));
        QCOMPARE(labelsOf("a.png"), "Dog");
    }

    // The small panels follow the selection, the assignments and the tags in the database. Italic
    // marks a category that some of the selected files have, bold one that all of them have.
    void setPanelsAssignAndFollow()
    {
        db->createTagSet("Pets", { dog, documents });
        InfoCategoryView panel;
        CategorySets sets;
        sets.setSelectionModel(model.get(), selection);
        sets.setCategoryView(&panel);
        select("a.png b.png", panel);
        // The panels are not built before the widget is shown.
        QVERIFY(!sets.findChild<CategorySetPanel *>());

        sets.show();
        auto *pets = sets.findChild<CategorySetPanel *>();
        QCOMPARE(buttons(pets), "Documents Dog/");
        // The first button is Documents, which neither file has. The click gives it to both, so it
        // turns bold and enters the history.
        pets->findChild<QToolButton *>()->click();
        QCOMPARE(buttons(sets.findChild<AssignedSetPanel *>()), "Dog/ Documents*");
        QCOMPARE(buttons(sets.findChild<HistorySetPanel *>()), "Documents");

        // What is typed before a comma is assigned, and a new set leaves the history alone.
        QTest::keyClicks(sets.findChild<QLineEdit *>(), "animals,");
        QCOMPARE(buttons(sets.findChild<HistorySetPanel *>()), "Animals Documents");
        answerDialog([](QDialog *) {});
        emit sets.findChild<AssignedSetPanel *>()->createSetRequested({ dog });
        QTRY_COMPARE(db->getTagSets().size(), 2);
        QCOMPARE(buttons(sets.findChild<HistorySetPanel *>()), "Animals Documents");
        // Looked up again because creating a set may have rebuilt the panels.
        pets = sets.findChild<CategorySetPanel *>();

        // A moved tag stays in its set, while a deleted one has to vanish from the panel.
        db->moveTag(dog, -1);
        db->deleteTag(documents);
        manager->updateModel();
        QTRY_COMPARE(buttons(pets), "Dog/");

        select("", panel);
        QVERIFY(!pets->isEnabled());
    }

    // Sixteen tags go in, "a" to "p", so "a" drops out as the oldest. Using "c" again moves it to
    // the front instead of listing it twice, which leaves fifteen.
    void historyKeepsFifteen()
    {
        HistorySetPanel history, restored;
        for (char name = 'a'; name <= 'p'; ++name)
            history.setCategoryState(db->addTag(-1, QString(name), 0, false, {}, {}), true);
        history.setCategoryState(db->getTagIdByLabel("c"), true);
        QCOMPARE(buttons(&history), "c p o n m l k j i h g f e d b");
        restored.restoreState(history.saveState());
        QCOMPARE(restored.saveState(), history.saveState());
    }

    // The saved state is restored into a view that has no items yet, so it has to be kept until
    // applyOrder() brings them. Items are recognised by their ownerData, as the widgets are new
    // each time.
    void panelOrderWaitsForItsItems()
    {
        const auto fill = [](CategorySetPanelView &view) {
            QList<ActionPanelItem *> items;
            for (int id : { 1, 2, -1 }) {
                items.append(new ActionPanelItem({}, new QWidget));
                items.last()->ownerData = id;
            }
            view.applyOrder(items);
            return items;
        };
        CategorySetPanelView first, second;
        fill(first)[1]->setExpanded(false);
        // The order 1, 2, -1 becomes 2, -1, 1, so item 1 is expected at position 2 of the second
        // view. Item 2 was collapsed and has to come back that way.
        first.moveItem(0, 2);
        second.restoreState(first.saveState());
        const QList<ActionPanelItem *> items = fill(second);
        QCOMPARE(second.widget()->layout()->indexOf(items[0]), 2);
        QVERIFY(!items[1]->isExpanded());
    }

    // Accepting the dialog untouched must report no change. After one category is removed from the
    // set, run() reports true and the set keeps its name, ampersand included, and its other tag.
    void theSetsEditorStoresOnlyChanges()
    {
        db->createTagSet("R&D", { dog, documents });
        answerDialog([](QDialog *) {});
        QVERIFY(!DlgCategorySetsSettings::run(nullptr));
        answerDialog([](QDialog *dialog) {
            dialog->findChild<QListWidget *>()->setCurrentRow(0);
            dialog->findChild<QPushButton *>("pbDeleteCat")->click();
        });
        QVERIFY(DlgCategorySetsSettings::run(nullptr));
        const TextNumber set = db->getTagSets().value(0);
        QCOMPARE(set.text, "R&D");
        QCOMPARE(db->getTagSetTags(set.number).size(), 1);
    }

    void theTagEditorAssignsTypedWords()
    {
        AppSettings::instance()->settings().setValue("Preview/newTagsEdit", true);
        InfoCategoryView panel;
        panel.bindTagEditor(model.get(), selection);
        select("a.png", panel);
        auto *editor = panel.findChild<EditableTags *>();
        // Each comma finishes a word, so two chips are made and "re" stays in the line.
        QTest::keyClicks(panel.entryLine(), "Documents,novel,re");
        QCOMPARE(panel.entryLine()->text(), "re");
        // An id of 0 marks a word that is no tag in the catalog yet.
        QCOMPARE(editor->findTag("novel", 0)->id, 0);

        TagWidget *chip = editor->findTag({}, dog);
        // Hits the spot near the chip's right edge that removes it.
        QTest::mouseClick(chip, Qt::LeftButton, {}, QPoint(chip->width() - 12, 5));
        QVERIFY(!editor->findTag({}, dog));
        panel.checkAndSave();
        // Dog was removed and Documents added. The chip "novel" had no tag and is not assigned.
        QCOMPARE(labelsOf("a.png"), "Documents");
    }
};

// The class with Q_OBJECT is defined in a source file, so the output of moc has to be included
// after it.
TEST_CLASS(CategoryPanelsTest)
#include "categorypanels_test.moc"
