/*
 * Runs the category tree against a fresh catalogue for each test and compares the result as a
 * short text. Changes go either straight to the database, after which manager->updateModel() has
 * to rebuild the tree, or through CategoryModel, which has to bring database and tree along. The
 * manager is a shared instance, while init() and cleanup() make and drop fixture and model around
 * each test.
 */
#include "core/mythumbsettings.h"
#include "items/categories/categorymodel.h"
#include "items/categories/simplecategorymodel.h"
#include "items/model/itemmodel.h"
#include "items/thumbnails/thumbloadresult.h"
#include "metadata/xmp/xmpmetadata.h"
#include "tests/catalog/catalogfixture.h"

#include <QAbstractItemModelTester>
#include <QMimeData>

// "a(b c) d"
static QString outline(const CategoryNode *node)
{
    // The node passed in is not named itself, so the root yields just its children.
    QStringList parts;
    for (const CategoryNode *child : node->children)
        parts.append(child->children.isEmpty() ? child->label : child->label + '(' + outline(child) + ')');
    return parts.join(' ');
}

class CategoryTreeTest : public QObject {
    Q_OBJECT

    std::unique_ptr<CatalogFixture> f;
    std::unique_ptr<CategoryModel> model;
    CategoryManager *manager = nullptr;

    // An unknown label gives -1, which renameAndAdd uses to see that a tag is gone.
    int idOf(const QString &label) const { return f->db->getTagIdByLabel(label); }
    QModelIndex indexOf(const QString &label) const { return model->indexOfTag(idOf(label)); }

private slots:
    void init()
    {
        f = std::make_unique<CatalogFixture>();
        manager = CategoryManager::instance();
        f->db->deleteAllTags();
        manager->updateModel();
        f->db->addImageKeywords(
            f->rate("/p/a", 0), { "Animals|Ant", "Animals|Bee", "Animals|Cat", "Zoo|Dog" }, 1, false);
        manager->updateModel();
        model = std::make_unique<CategoryModel>(nullptr, true);
        // The tester is a child of the model and goes with it. Until then it checks the model's
        // signals and indexes at each change.
        new QAbstractItemModelTester(model.get(), model.get());
    }

    void cleanup()
    {
        // The model goes first, while the catalogue it shows still exists.
        model.reset();
        f.reset();
    }

    void rebuildKeepsIndexesAndFindsMovedTags()
    {
        // Cat moves from row 2 to row 1 when Bee goes, and the persistent index has to follow it
        // through the rebuild.
        const QPersistentModelIndex cat = indexOf("Cat");
        f->db->moveTag(idOf("Dog"), idOf("Animals"));
        f->db->deleteTag(idOf("Bee"));
        // No tag has the id 999, so Lost has no parent and has to appear under Orphaned.
        f->db->addTag(999, "Lost", 0, false, {}, {});
        const int loop = f->db->addTag(-1, "Loop", 0, false, {}, {});
        // Pool is made below Loop, then Loop is moved below Pool. Neither can be reached from the
        // root, and asking for the path has to end with an empty text instead of going round for
        // ever.
        f->db->moveTag(loop, f->db->addTag(loop, "Pool", 0, false, {}, {}));
        manager->updateModel();

        QCOMPARE(outline(manager->root()), "Animals(Ant Cat Dog) Zoo Orphaned(Lost)");
        QCOMPARE(cat.data().toString(), "Cat (1)");
        QCOMPARE(manager->pathOfCategory(idOf("Dog")), "Animals|Dog");
        QCOMPARE(manager->pathOfCategory(loop), "");
    }

    void renameAndAdd()
    {
        const QPersistentModelIndex bee = indexOf("Bee");
        // A sibling has this name already. Zebra is free, and the renamed row moves behind Cat,
        // from 1 to 2.
        QVERIFY(!model->setData(bee, "Cat"));
        QVERIFY(model->setData(bee, "Zebra"));
        QCOMPARE(bee.row(), 2);
        // Names that differ only in case count as the same, and sorting ignores case too: bat
        // lands between Ant and Cat.
        QVERIFY(!model->addCategory(indexOf("Animals"), "cAT").isValid());
        QCOMPARE(model->addCategory(indexOf("Animals"), "bat").row(), 1);
        // Zoo and Dog exist and are used again, so only Puppy is new. Deleting Zoo then takes both
        // below it along.
        QCOMPARE(model->addCategory({}, "Zoo|Dog|Puppy").parent(), indexOf("Dog"));
        model->deleteCategory(indexOf("Zoo"));
        QCOMPARE(outline(manager->root()), "Animals(Ant bat Cat Zebra)");
        QCOMPARE(idOf("Dog"), -1);
    }

    void dragAndDrop()
    {
        const QPersistentModelIndex zoo = indexOf("Zoo");
        const std::unique_ptr<QMimeData> data(model->mimeData({ zoo }));
        // Dog is below Zoo, so this would close a circle. The next drop is refused as it aims
        // between two rows, not onto a category.
        QVERIFY(!model->dropMimeData(data.get(), Qt::MoveAction, -1, -1, indexOf("Dog")));
        QVERIFY(!model->dropMimeData(data.get(), Qt::MoveAction, 1, 0, indexOf("Animals")));
        QVERIFY(model->dropMimeData(data.get(), Qt::MoveAction, -1, -1, indexOf("Bee")));
        // A view removes the dragged rows after a move. Here that must report success and yet
        // leave Zoo in its new place.
        QVERIFY(model->removeRows(zoo.row(), 1, zoo.parent()));
        QCOMPARE(outline(manager->root()), "Animals(Ant Bee(Zoo(Dog)) Cat)");
        QCOMPARE(model->categoryPath(indexOf("Dog")), "Animals|Bee|Zoo|Dog");
        QCOMPARE(f->db->getTagParent(idOf("Zoo")), idOf("Bee"));
    }

    void checksAreSavedForFilesThatLeftTheList()
    {
        const int imageId = f->rate("/p/b", 0);
        f->db->assignTagRaw(imageId, idOf("Ant"));
        ItemModel list;
        // The invalid index stands for a file that is no longer in the list, so saving has only
        // the image id to go by.
        model->setFiles(&list, { { imageId, QPersistentModelIndex() } }, { { idOf("Ant"), Qt::Checked } });
        // With this on, checking Dog also assigns its parent Zoo.
        MyThumbSettings::instance()->metadataOptions.applyParent = true;
        model->setChecked(indexOf("Dog"), true);
        model->setChecked(indexOf("Ant"), false);
        model->checkAndSave();
        QCOMPARE(f->db->getImagesTagLabels({ imageId }), QStringList({ "Zoo", "Dog" }));
    }

    void keywordsOfAFile()
    {
        ThumbLoadResult record;
        record.imageId = f->rate("/p/b", 0);
        record.metadataKinds = ThumbLoadResult::Xmp;
        XmpMetadata xmp;
        xmp.load(nullptr);
        // Hotdog and Cat are in both lists and may count only once each. dog is also the end of
        // Hotdog but has to remain a keyword of its own.
        xmp.setKeywords({ "dog", "Hotdog", "Cat" }, { "Food|Hotdog", "Toys|Cat" });
        QVERIFY(xmp.save(&record.info.info.metadata));

        QVERIFY(manager->importMetadataKeywords(record, MetadataUpdateOptions()));
        QCOMPARE(f->db->getImagesTagLabels({ record.imageId }), QStringList({ "Hotdog", "Cat", "dog" }));
        // The tree may follow the database later, so this waits while events are handled.
        QTRY_VERIFY(manager->nodeOfCategory(idOf("Hotdog")));
    }

    void simpleModel()
    {
        for (bool showRoot : { false, true }) {
            SimpleCategoryModel simple(showRoot);
            const QAbstractItemModelTester tester(&simple);
            QCOMPARE(simple.rowCount(), showRoot ? 1 : 2);
            // One direction would put a category below its own child, the other below the parent
            // it already has.
            QVERIFY(simple.isForbiddenParent(indexOf("Dog"), indexOf("Zoo")));
            QVERIFY(simple.isForbiddenParent(indexOf("Zoo"), indexOf("Dog")));
            QVERIFY(!simple.isForbiddenParent(indexOf("Ant"), indexOf("Bee")));
        }

        // While this model lives, updateModel() must not take the nodes from under it: Animals and
        // Zoo remain although the database has no tags.
        const SimpleCategoryModel ofAnOpenDialog(true);
        f->db->deleteAllTags();
        manager->updateModel();
        QCOMPARE(manager->root()->children.size(), 2);
    }
};

TEST_CLASS(CategoryTreeTest)
#include "categorytree_test.moc"
