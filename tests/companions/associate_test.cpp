/*
 * Drives the file association dialog the way a user would and checks what ends up in
 * mimeapps.list. Each run goes through apply(), which hands the shown dialog and its list to a
 * callback that ticks rows and presses buttons. The four runs of the test depend on their order,
 * since each starts from the choices that the one before has stored or dropped.
 */
#include "companions/associate/dlgfileassociation.h"
#include "companions/associate/fileassociations.h"
#include "libzov/core/zov.h"
#include "tests/support/dialogs.h"
#include "tests/support/testing.h"

#include <QPushButton>
#include <QStandardPaths>
#include <QTreeWidget>

using namespace testing;

class AssociateTest : public QObject {
    Q_OBJECT

    using Act = std::function<void(DlgFileAssociation *, QTreeWidget *)>;

    // The callback has to be registered before dialog.apply(), which brings the dialog up.
    static void apply(const Act &act)
    {
        DlgFileAssociation dialog;
        QObject scope;
        whenShown<DlgFileAssociation>(
            &scope, [&](DlgFileAssociation *shown) { act(shown, shown->findChild<QTreeWidget *>()); });
        dialog.apply();
    }

    // Keeps the order of the rows, so comparing with a fixed list checks their order too.
    static QStringList ticked(const QTreeWidget *list)
    {
        QStringList extensions;
        for (int i = 0; i < list->topLevelItemCount(); ++i) {
            if (list->topLevelItem(i)->checkState(0) == Qt::Checked)
                extensions.append(list->topLevelItem(i)->text(0));
        }
        return extensions;
    }

    // Null if the extension isn't listed; the callers use the result unchecked.
    static QTreeWidgetItem *row(QTreeWidget *list, const QString &extension)
    {
        return list->findItems(extension, Qt::MatchExactly).value(0);
    }

private slots:
    void initTestCase() { zovInit(true, ""); }

    void theChoiceIsCarriedOut()
    {
        const QString path = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/mimeapps.list";
        // An entry of another program, which has to outlast all four runs.
        const QByteArray theirs = "[Default Applications]\ntext/plain=edit.desktop\n";
        QVERIFY(writeFile(path, theirs));
        apply([](DlgFileAssociation *dialog, QTreeWidget *list) {
            QCOMPARE(list->topLevelItemCount(), 18);
            QCOMPARE(list->topLevelItem(0)->text(0), QString("bmp"));
            QVERIFY(row(list, "bmp")->text(1).startsWith("Windows Bitmap, Windows Bitmap RGB565, OS/2 Bitmap"));
            QCOMPARE(ticked(list), QStringList());
            // Ticks spread to the extensions of the same kind: "tif" brings "tiff", and "jif"
            // brings "jpeg" and "jpg", which makes the five of the next run.
            row(list, "tif")->setCheckState(0, Qt::Checked);
            row(list, "jif")->setCheckState(0, Qt::Checked);
            dialog->accept();
        });
        apply([](DlgFileAssociation *dialog, QTreeWidget *list) {
            QCOMPARE(ticked(list), QStringList({ "jif", "jpeg", "jpg", "tif", "tiff" }));
            // Rejected, so the run after this must still find five ticks.
            dialog->findChild<QPushButton *>("pbSelectAll")->click();
            dialog->reject();
        });
        apply([](DlgFileAssociation *dialog, QTreeWidget *list) {
            QCOMPARE(ticked(list).size(), 5);
            dialog->findChild<QPushButton *>("pbRemoveAll")->click();
            row(list, "png")->setCheckState(0, Qt::Checked);
            dialog->accept();
        });
        QVERIFY(isExtensionAssociated("png") && !isExtensionAssociated("jpg"));
        apply([](DlgFileAssociation *dialog, QTreeWidget *) {
            dialog->findChild<QPushButton *>("pbUnregister")->click();
        });
        QCOMPARE(readFile(path), theirs + "[Removed Associations]\n");
    }
};

TEST_CLASS(AssociateTest)
#include "associate_test.moc"
