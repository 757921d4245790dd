// A picture, its sidecar and the JPEG beside a raw file, under all commands that move files about.
#include "catalog/cdb.h"
#include "disk/sidefiles/companionfiles.h"
#include "disk/sidefiles/descriptionfile.h"
#include "items/model/itemmodel.h"
#include "items/operations/batchrename.h"
#include "tests/items/model/modeltesting.h"
#include "tests/support/dialogs.h"
#include "tests/support/fulldisk.h"
#include "tests/support/madefiles.h"
#include "views/files/copier/qtotherdialog.h"
#include "views/files/dlgfilereplace.h"
#include "views/files/dropitems.h"
#include "views/files/myfiledialog.h"

#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QScopedValueRollback>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

// Read by the replacement of symlink() below. Tests set it to false through a
// QScopedValueRollback, so the links a test needs must be made before that point, and the next
// test can make links again.
static bool knowsLinks = true; // as memory cards don't

// Defined in the test program, this takes the place of the C library's symlink() for the whole
// process, so QFile::link and the code under test both end up here. The real work goes to
// symlinkat(), since calling symlink() would come back to this function.
extern "C" int symlink(const char *target, const char *path) noexcept
{
    // Set in advance for the refusing case, where callers see -1 and EPERM as from a file system
    // without links. When symlinkat() fails, it puts its own error here.
    errno = EPERM;
    return knowsLinks ? symlinkat(target, AT_FDCWD, path) : -1;
}

// Most tests lay out small files in "from/" and "to/" below the test folder, run one command and
// compare both folders as strings. The files carry their original name as their last bytes, so a
// result such as "b.xmp=a.xmp" tells which file has ended up under which name. The table in
// commands_data() holds the rules for the companions, and commands() carries out its rows. The
// later tests cover targets that can't hold links, files that change during a move, and a full
// disk.
class CompanionsTest : public ModelTestBase {
    Q_OBJECT

    QString contents(const QString &sub) const
    {
        // Gives "name=origin" for the files of a folder, where the origin is the part of the
        // content after its last slash, or "old" if the part before that ends with "to". So
        // content "to/a.dng" in a.dng gives "a.dng=old", and a copy of from/a.jpg called b.jpg
        // gives "b.jpg=a.jpg". A folder that is empty or doesn't exist gives an empty string.
        QStringList files;
        // Hidden files are listed too, so a leftover would show up as a difference. Expected
        // strings must follow this order by name, in which "a(1).jpg" comes before "a.jpg(1).json"
        // and "a.jpg" before "a_2.jpg".
        for (const QString &name : QDir(folder + sub).entryList(QDir::Files | QDir::Hidden, QDir::Name)) {
            const QByteArray content = testing::readFile(folder + sub + name);
            // The size is passed because pictures contain zero bytes, and the name that counts
            // lies behind them.
            const QString text = QString::fromUtf8(content.constData(), content.size());
            files.append(name + '=' + (text.section('/', -2, -2).endsWith("to") ? "old" : text.section('/', -1)));
        }
        return files.join(' ');
    }

    ItemSelection selected(ItemModel &model, const QString &names) const
    {
        // Takes names in "from/" joined by '+', such as "a.jpg+a.png".
        ItemSelection selection;
        selection.setModel(&model);
        for (const QString &name : names.split('+'))
            selection.append(
                ItemSelection::Item(QPersistentModelIndex(model.indexOfFilePath(folder + "from/" + name))));
        // The flag is read at this moment, so commands() has to set it before it calls this.
        if (CompanionFiles::instance()->useForOther)
            selection.addCompanions();
        return selection;
    }

    void answer(QObject *scope, const QString &text) const
    {
        // The first word of the text is the object name of a button, and the rest is a new name.
        // "pbRename b" puts "b" into the field before the click, without a suffix, because one
        // name serves for a.dng, a.jpg and a.xmp alike.
        testing::whenShown<DlgFileReplace>(scope, [text](DlgFileReplace *dialog) {
            const QString button = text.section(' ', 0, 0);
            if (button == "pbRename")
                dialog->findChild<QLineEdit *>("leNewName")->setText(text.section(' ', 1));
            dialog->findChild<QPushButton *>(button)->click();
        });
    }

private slots:
    void init()
    {
        // Runs before each row of each test. The flags belong to a shared instance and commands()
        // changes one of them, so a row with "alone" would otherwise affect what comes after it.
        reset();
        CompanionFiles::instance()->useForOther = CompanionFiles::instance()->useForDelete = true;
    }

    void commands_data()
    {
        // "files" is the list handed to make(), in which a name with a slash at its end is a
        // folder. "command" is a verb, the chosen names, for renames the new name, and perhaps
        // "alone", which switches companions off. An empty "answerText" means that no answer is
        // prepared. "from" and "to" are what contents() must give afterwards.
        QTest::addColumn<QString>("files");
        QTest::addColumn<QString>("command");
        QTest::addColumn<QString>("answerText");
        QTest::addColumn<QString>("from");
        QTest::addColumn<QString>("to");

        const QString three = "from/a.dng from/a.jpg from/a.xmp to/";
        const QString taken = three + " to/a.dng";
        const QString all = "a.dng=a.dng a.jpg=a.jpg a.xmp=a.xmp";
        // The sidecar stays because a.dng still uses it. The other way round, in the next row, the
        // raw file takes its JPEG and the sidecar with it.
        QTest::newRow("delete") << three << "delete a.jpg"
                                << ""
                                << "a.dng=a.dng a.xmp=a.xmp"
                                << "";
        QTest::newRow("delete all") << three << "delete a.dng"
                                    << ""
                                    << ""
                                    << "";
        // A sidecar that two pictures share is copied instead of renamed: a.dng keeps a.xmp, and
        // b.jpg gets the same content as b.xmp. The moves below follow the same rule.
        QTest::newRow("rename") << three << "rename a.jpg b.jpg"
                                << ""
                                << "a.dng=a.dng a.xmp=a.xmp b.jpg=a.jpg b.xmp=a.xmp"
                                << "";
        QTest::newRow("rename all") << three << "rename a.dng b.dng"
                                    << ""
                                    << "b.dng=a.dng b.jpg=a.jpg b.xmp=a.xmp"
                                    << "";
        QTest::newRow("batch rename") << three << "batch a.jpg b.jpg"
                                      << ""
                                      << "a.dng=a.dng a.xmp=a.xmp b.jpg=a.jpg b.xmp=a.xmp"
                                      << "";
        QTest::newRow("move") << three << "move a.jpg"
                              << ""
                              << "a.dng=a.dng a.xmp=a.xmp"
                              << "a.jpg=a.jpg a.xmp=a.xmp";
        QTest::newRow("cut") << three << "cut a.jpg"
                             << ""
                             << "a.dng=a.dng a.xmp=a.xmp"
                             << "a.jpg=a.jpg a.xmp=a.xmp";
        // A sidecar that is chosen itself does leave its photos, and it doesn't draw them along.
        QTest::newRow("cut the sidecar by itself") << three << "cut a.xmp"
                                                   << ""
                                                   << "a.dng=a.dng a.jpg=a.jpg"
                                                   << "a.xmp=a.xmp";
        QTest::newRow("cut two sidecars by themselves") << "from/a.dng from/a.pp3 from/a.xmp to/"
                                                        << "cut a.pp3+a.xmp alone"
                                                        << ""
                                                        << "a.dng=a.dng"
                                                        << "a.pp3=a.pp3 a.xmp=a.xmp";
        // Of three pictures with one sidecar two go and one stays, so a.xmp has to be in both
        // folders afterwards.
        QTest::newRow("cut a photo and its JPEG from a third") << "from/a.cr2 from/a.dng from/a.jpg from/a.xmp to/"
                                                               << "cut a.cr2+a.jpg alone"
                                                               << ""
                                                               << "a.dng=a.dng a.xmp=a.xmp"
                                                               << "a.cr2=a.cr2 a.jpg=a.jpg a.xmp=a.xmp";
        // The two spellings are two files here. The sidecar a.jpg.xmp spells out the name of its
        // photo, so it stays with a.jpg and doesn't follow a.JPG.
        QTest::newRow("cut one of two spellings") << "from/a.JPG from/a.jpg from/a.jpg.xmp to/"
                                                  << "cut a.JPG"
                                                  << ""
                                                  << "a.jpg=a.jpg a.jpg.xmp=a.jpg.xmp"
                                                  << "a.JPG=a.JPG";
        // Sharing a base name isn't enough: a text has no claim to the photo's sidecar.
        QTest::newRow("cut a text beside a photo") << "from/a.jpg from/a.txt from/a.xmp to/"
                                                   << "cut a.txt"
                                                   << ""
                                                   << "a.jpg=a.jpg a.xmp=a.xmp"
                                                   << "a.txt=a.txt";
        // a.jpg is the companion of both raw files. Moving one of them leaves the JPEG and its
        // sidecar with a.cr2 and puts copies beside a.dng.
        QTest::newRow("move a raw file whose JPEG also belongs to another")
            << "from/a.cr2 from/a.dng from/a.jpg from/a.jpg.xmp to/"
            << "move a.dng"
            << ""
            << "a.cr2=a.cr2 a.jpg=a.jpg a.jpg.xmp=a.jpg.xmp"
            << "a.dng=a.dng a.jpg=a.jpg a.jpg.xmp=a.jpg.xmp";
        // With a.jpg.xmp present, a.xmp counts as the sidecar of the raw file, so it is neither
        // moved nor copied along with the JPEG.
        QTest::newRow("cut a photo with a sidecar of its own") << "from/a.dng from/a.jpg from/a.jpg.xmp from/a.xmp to/"
                                                               << "cut a.jpg alone"
                                                               << ""
                                                               << "a.dng=a.dng a.xmp=a.xmp"
                                                               << "a.jpg=a.jpg a.jpg.xmp=a.jpg.xmp";
        QTest::newRow("move all") << three << "move a.dng"
                                  << ""
                                  << "" << all;
        // Just a.dng is in the way in "to/", but skipping it keeps a.jpg and a.xmp back as well,
        // although there would be room for them.
        QTest::newRow("skip") << taken << "move a.dng"
                              << "pbSkip" << all << "a.dng=old";
        QTest::newRow("skip a photo with backups") << "from/a.jpg from/a.lmbak.jpg from/a_1.lmbak.jpg to/a.jpg"
                                                   << "move a.jpg"
                                                   << "pbSkip"
                                                   << "a.jpg=a.jpg a.lmbak.jpg=a.lmbak.jpg a_1.lmbak.jpg=a_1.lmbak.jpg"
                                                   << "a.jpg=old";
        QTest::newRow("skip all") << taken << "move a.dng"
                                  << "pbSkipAll" << all << "a.dng=old";
        // What other programs put beside a photo: a download from an online album, the edits of a second version.
        // Only the sidecar of "a_02.jpg" is left.
        const QString downloads = "from/a.jpg from/a.jpg.json from/a_01.jpg.xmp from/a(1).jpg from/a.jpg(1).json "
                                  "from/a_02.jpg.xmp to/";
        const QString first = "a.jpg=a.jpg a.jpg.json=a.jpg.json a_01.jpg.xmp=a_01.jpg.xmp";
        const QString orphan = " a_02.jpg.xmp=a_02.jpg.xmp";
        const QString second = "a(1).jpg=a(1).jpg a.jpg(1).json=a.jpg(1).json";
        // The number of the version is kept while the base name changes: a_01.jpg.xmp becomes
        // b_01.jpg.xmp.
        QTest::newRow("rename a download")
            << downloads << "rename a.jpg b.jpg"
            << "" << second + orphan + " b.jpg=a.jpg b.jpg.json=a.jpg.json b_01.jpg.xmp=a_01.jpg.xmp"
            << "";
        // The new name has no counter, so the JSON file loses its own too: "a.jpg(1).json" becomes
        // "b.jpg.json".
        QTest::newRow("rename another of its name") << downloads << "batch a(1).jpg b.jpg"
                                                    << "" << first + orphan + " b.jpg=a(1).jpg b.jpg.json=a.jpg(1).json"
                                                    << "";
        QTest::newRow("move a download") << downloads << "move a.jpg"
                                         << "" << second + orphan << first;
        // The photo's own name ends with a number here. "a_01_01.jpg.xmp" must be seen as a
        // version of "a_01.jpg", and the first number must not be taken for that of a version of
        // "a.jpg".
        QTest::newRow("move a second version of a numbered photo")
            << "from/a_01.jpg from/a_01_01.jpg.xmp to/"
            << "move a_01.jpg"
            << ""
            << ""
            << "a_01.jpg=a_01.jpg a_01_01.jpg.xmp=a_01_01.jpg.xmp";
        // A copy is made of the photo as it is. What the user may want back stays where he deletes it, too.
        const QString changed = "from/a.jpg from/a.jpg_original from/a.lmbak.jpg from/a_1.lmbak.jpg from/a_2.jpg "
                                "from/a_2.lmbak.jpg to/";
        const QString backups = "a.jpg_original=a.jpg_original a.lmbak.jpg=a.lmbak.jpg a_1.lmbak.jpg=a_1.lmbak.jpg";
        const QString others = "a_2.jpg=a_2.jpg a_2.lmbak.jpg=a_2.lmbak.jpg";
        // Backups follow a rename even when companions are switched off, as they would no longer
        // be found under the old name.
        for (const char *command : { "rename a.jpg b.jpg alone", "batch a.jpg b.jpg alone" }) {
            QTest::addRow("%s, with backups", command) << changed << command << ""
                                                       << others
                    + " b.jpg=a.jpg b.jpg_original=a.jpg_original b.lmbak.jpg=a.lmbak.jpg "
                      "b_1.lmbak.jpg=a_1.lmbak.jpg"
                                                       << "";
        }
        QTest::newRow("move with backups") << changed << "move a.jpg alone"
                                           << "" << others << "a.jpg=a.jpg " + backups;
        QTest::newRow("copy without backups") << changed << "copy a.jpg alone"
                                              << ""
                                              << "a.jpg=a.jpg " + backups + ' ' + others << "a.jpg=a.jpg";
        QTest::newRow("delete without backups") << changed << "delete a.jpg alone"
                                                << "" << backups + ' ' + others << "";
        // The edits in a.aae follow a.heic. The photo ab.heic begins with the same letter and must
        // keep its name.
        QTest::newRow("rename a photo that a phone has edited") << "from/a.heic from/a.aae from/ab.heic to/"
                                                                << "batch a.heic b.heic"
                                                                << ""
                                                                << "ab.heic=ab.heic b.aae=a.aae b.heic=a.heic"
                                                                << "";
        // A photo doesn't leave its sidecar behind.
        for (const char *button : { "pbSkip", "pbCancel" }) {
            QTest::newRow(button) << "from/a.jpg from/a.xmp to/a.xmp"
                                  << "move a.jpg" << button << "a.jpg=a.jpg a.xmp=a.xmp"
                                  << "a.xmp=old";
        }
        // The new name is given for a.dng, which is the one in the way, but it applies to the
        // whole shot. Otherwise the JPEG and the sidecar would part from their raw file.
        QTest::newRow("other name") << taken << "move a.dng"
                                    << "pbRename b"
                                    << ""
                                    << "a.dng=old b.dng=a.dng b.jpg=a.jpg b.xmp=a.xmp";
        // Whichever of the shot meets another, one answer holds for all, and before anything has gone.
        for (const char *met : { "to/a.dng", "to/a.jpg", "to/a.xmp" }) {
            // Cuts off "to/": "to/a.jpg" becomes "a.jpg=old", which sorts before the new names
            // with b.
            const QString old = QString(met).mid(3) + "=old";
            QTest::addRow("other name for a shot that meets %s", met)
                << three + ' ' + met << "copy a.jpg+a.dng alone"
                << "pbRename b" << all << old + " b.dng=a.dng b.jpg=a.jpg b.xmp=a.xmp";
            QTest::addRow("skip a shot that meets %s", met) << three + ' ' + met << "move a.jpg+a.dng alone"
                                                            << "pbSkip" << all << old;
        }
        // The other raw file a.nef isn't part of what is copied, but it has the same base name. It
        // stays as it is, beside the shot under its new name.
        QTest::newRow("other name for a shot that meets two raw files")
            << three + " to/a.dng to/a.nef to/a.xmp"
            << "copy a.jpg+a.dng alone"
            << "pbRename b" << all << "a.dng=old a.nef=old a.xmp=old b.dng=a.dng b.jpg=a.jpg b.xmp=a.xmp";
        QTest::newRow("other name for a film and its small picture") << "from/a.avi from/a.thm to/a.avi"
                                                                     << "copy a.avi+a.thm alone"
                                                                     << "pbRename b"
                                                                     << "a.avi=a.avi a.thm=a.thm"
                                                                     << "a.avi=old b.avi=a.avi b.thm=a.thm";
        QTest::newRow("overwrite") << taken + " to/a.xmp"
                                   << "copy a.dng"
                                   << "pbReplace" << all << all;
        // The photo that comes has no sidecar, so the one of the replaced photo has to go. Left
        // there, a.xmp would pass for the description of the new photo. The pair with b shows that
        // no other sidecar is touched.
        QTest::newRow("replace a photo with a sidecar") << "from/a.jpg to/a.jpg to/a.xmp to/b.jpg to/b.xmp"
                                                        << "copy a.jpg"
                                                        << "pbReplace"
                                                        << "a.jpg=a.jpg"
                                                        << "a.jpg=a.jpg b.jpg=old b.xmp=old";
        // Both photos replace one in "to/" that used a.xmp. The sidecar that has come with the
        // first must not be removed as an old one when the second is replaced.
        QTest::newRow("replace two that share a sidecar")
            << "from/a.jpg from/a.png from/a.xmp to/a.jpg to/a.png to/a.xmp"
            << "copy a.jpg+a.png"
            << "pbReplaceAll"
            << "a.jpg=a.jpg a.png=a.png a.xmp=a.xmp"
            << "a.jpg=a.jpg a.png=a.png a.xmp=a.xmp";
        // A film doesn't hold on to a.xmp as a raw file does in the rows below: the photo's
        // sidecar takes its place under the same name.
        QTest::newRow("a photo that joins a film") << "from/a.jpg from/a.xmp to/a.mp4 to/a.xmp"
                                                   << "move a.jpg"
                                                   << "pbReplace"
                                                   << ""
                                                   << "a.jpg=a.jpg a.mp4=old a.xmp=a.xmp";
        // Although the new a.jpg brings no sidecar, the old a.xmp remains, because a.dng in "to/"
        // still needs it.
        QTest::newRow("replace the JPEG of a raw file") << "from/a.jpg to/a.jpg to/a.dng to/a.xmp"
                                                        << "move a.jpg"
                                                        << "pbReplace"
                                                        << ""
                                                        << "a.dng=old a.jpg=a.jpg a.xmp=old";
        // In "to/" the raw file keeps a.xmp, so the sidecar that arrives gets the full name of its
        // photo, a.jpg.xmp. Both descriptions survive this way.
        for (const char *command : { "copy a.jpg alone", "paste a.jpg alone", "move a.jpg alone" }) {
            // True for "copy" and "paste", after which the originals must still be there, and
            // false for "move".
            const bool copies = command[0] != 'm';
            QTest::addRow("%s, beside a raw file", command)
                << "from/a.jpg from/a.xmp to/a.jpg to/a.dng to/a.xmp" << command << "pbReplace"
                << (copies ? "a.jpg=a.jpg a.xmp=a.xmp" : "") << "a.dng=old a.jpg=a.jpg a.jpg.xmp=a.xmp a.xmp=old";
        }
        for (const char *command : { "copy a.jpg alone", "move a.jpg alone" }) {
            // The sidecar already has the full name here and keeps it. In "from/", a.xmp stays
            // with a.dng, and in "to/" the old one stays as well, whether or not a JPEG has to be
            // replaced there.
            for (const char *present : { "to/a.dng to/a.xmp", "to/a.jpg to/a.dng to/a.xmp" }) {
                const bool copies = command[0] != 'm';
                QTest::addRow("%s with a sidecar of its own, beside %s", command, present)
                    << QString("from/a.dng from/a.jpg from/a.jpg.xmp from/a.xmp ") + present << command
                    << "pbReplaceAll"
                    << (copies ? "a.dng=a.dng a.jpg=a.jpg a.jpg.xmp=a.jpg.xmp a.xmp=a.xmp" : "a.dng=a.dng a.xmp=a.xmp")
                    << "a.dng=old a.jpg=a.jpg a.jpg.xmp=a.jpg.xmp a.xmp=old";
            }
        }
        // There is no photo b, so b.xmp belongs to nobody and is overwritten without a question.
        for (const char *command : { "rename a.jpg b.jpg", "batch a.jpg b.jpg" }) {
            QTest::newRow(command) << "from/a.jpg from/a.xmp from/b.xmp" << command << ""
                                   << "b.jpg=a.jpg b.xmp=a.xmp"
                                   << "";
        }
        // The sidecar of the replaced b.jpg goes with it, as a.jpg has none to put in its place.
        // In the next row b.dng still needs b.xmp, and it stays.
        QTest::newRow("replace by a rename") << "from/a.jpg from/b.jpg from/b.xmp"
                                             << "rename a.jpg b.jpg"
                                             << "pbReplace"
                                             << "b.jpg=a.jpg"
                                             << "";
        QTest::newRow("replace beside a raw file") << "from/a.jpg from/b.jpg from/b.dng from/b.xmp"
                                                   << "rename a.jpg b.jpg"
                                                   << "pbReplace"
                                                   << "b.dng=b.dng b.jpg=a.jpg b.xmp=b.xmp"
                                                   << "";
        // A sidecar also goes with its photo when companions stay.
        QTest::newRow("raw file alone") << three << "rename a.dng b.dng alone"
                                        << ""
                                        << "a.jpg=a.jpg a.xmp=a.xmp b.dng=a.dng b.xmp=a.xmp"
                                        << "";
        QTest::newRow("its JPEG alone") << three << "rename a.jpg b.jpg alone"
                                        << ""
                                        << "a.dng=a.dng a.xmp=a.xmp b.jpg=a.jpg b.xmp=a.xmp"
                                        << "";
        QTest::newRow("a raw file that only others read") << "from/a.iiq from/a.xmp"
                                                          << "rename a.iiq b.iiq alone"
                                                          << ""
                                                          << "b.iiq=a.iiq b.xmp=a.xmp"
                                                          << "";
        QTest::newRow("batch rename alone") << "from/a.jpg from/a.jpg.xmp"
                                            << "batch a.jpg b.jpg alone"
                                            << ""
                                            << "b.jpg=a.jpg b.jpg.xmp=a.jpg.xmp"
                                            << "";
        // Here b.xmp is in use by b.png. The sidecar of a.jpg therefore changes its form of name
        // and becomes b.jpg.xmp, where otherwise it would have been b.xmp.
        QTest::newRow("a sidecar of another picture") << "from/a.jpg from/a.xmp from/b.png from/b.xmp"
                                                      << "rename a.jpg b.jpg alone"
                                                      << ""
                                                      << "b.jpg=a.jpg b.jpg.xmp=a.xmp b.png=b.png b.xmp=b.xmp"
                                                      << "";
        // On a memory card both are the names of one file.
        for (const char *command : { "rename a.jpg A.jpg alone", "batch a.jpg A.jpg alone", "rename a.jpg A.jpg" })
            QTest::newRow(command) << "from/a.jpg from/a.xmp" << command << ""
                                   << "A.jpg=a.jpg A.xmp=a.xmp"
                                   << "";
        QTest::newRow("copy alone") << three << "copy a.jpg alone"
                                    << ""
                                    << "a.dng=a.dng a.jpg=a.jpg a.xmp=a.xmp"
                                    << "a.jpg=a.jpg a.xmp=a.xmp";
        // The old sidecar is a.XMP and the new one a.xmp. Comparing the names exactly would leave
        // both, with two descriptions for one photo.
        QTest::newRow("replace in another spelling") << "from/a.jpg from/a.xmp to/a.jpg to/a.XMP"
                                                     << "move a.jpg alone"
                                                     << "pbReplace"
                                                     << ""
                                                     << "a.jpg=a.jpg a.xmp=a.xmp";
        // No other picture has this base name, so both forms of the sidecar go. The sound file is
        // a companion and no sidecar, and "alone" leaves it.
        QTest::newRow("delete the last") << "from/a.jpg from/a.jpg.xmp from/a.xmp from/a.wav"
                                         << "delete a.jpg alone"
                                         << ""
                                         << "a.wav=a.wav"
                                         << "";
        QTest::newRow("delete a film and leave its subtitles") << "from/a.gpx from/a.mp4 from/a.srt from/a.xmp"
                                                               << "delete a.mp4 alone"
                                                               << ""
                                                               << "a.gpx=a.gpx a.srt=a.srt"
                                                               << "";
        // The sidecar with the full name goes with a.jpg, while a.xmp is still needed by a.png.
        QTest::newRow("delete one of two") << "from/a.jpg from/a.xmp from/a.png from/a.jpg.xmp"
                                           << "delete a.jpg alone"
                                           << ""
                                           << "a.png=a.png a.xmp=a.xmp"
                                           << "";
        // The edits, the JSON file and the version derived from b.jpg go with their photos even
        // with companions switched off. Nothing chosen has the base name c, so c.aae stays.
        QTest::newRow("delete what others have noted beside it")
            << "from/a.heic from/a.aae from/b.jpg from/b.jpg.json from/b_01.jpg.xmp from/c.aae"
            << "delete a.heic+b.jpg alone"
            << ""
            << "c.aae=c.aae"
            << "";
        QTest::newRow("move alone") << "from/a.dng from/a.dng.pp3 from/a.jpg to/"
                                    << "move a.dng alone"
                                    << ""
                                    << "a.jpg=a.jpg"
                                    << "a.dng=a.dng a.dng.pp3=a.dng.pp3";
    }

    void commands()
    {
        QFETCH(QString, files);
        QFETCH(QString, command);
        QFETCH(QString, answerText);
        make(files);
        // Each JPEG is another photo.
        QDateTime taken(QDate(2024, 5, 1), QTime(10, 0));
        // The pattern respects case and looks at the end of the name: backups such as a.lmbak.jpg
        // become real pictures too, while a.JPG and a.jpg_original keep what make() wrote.
        for (const QString &name : files.split(' ').filter(QRegularExpression("\\.jpg$"))) {
            taken = taken.addSecs(1);
            const QByteArray photo = testing::datedPhoto(QImage(9, 9, QImage::Format_RGB32), taken);
            // Picture decoders ignore what follows the end of a JPEG, so the name can be appended
            // for contents(). From ".../to/a.jpg" it makes "old", from ".../from/a.jpg" it makes
            // "a.jpg".
            testing::writeFile(folder + name, photo + '/' + name.toUtf8());
        }
        // Gives these sidecars the line that names the photo they derive from. The name comes
        // last, after a slash, so that contents() still finds it. Rows without such a file are
        // left as they are.
        for (const QByteArray photo : { "a", "b", "a_01" }) {
            const QString version = folder + "from/" + photo + "_01.jpg.xmp";
            if (QFile::exists(version))
                testing::writeFile(version, "xmpMM:DerivedFrom=\"" + photo + ".jpg\" /" + photo + "_01.jpg.xmp");
        }
        ItemModel model;
        // Renames in the model ask through this function, which makes them show the dialog that
        // answer() waits for.
        model.askBeforeReplacing = DlgFileReplace::askOnce;
        model.openFolder(folder + "from/");
        // Declared after the model and outside the branch, so that the prepared answer holds until
        // the command is done.
        QObject scope;
        if (!answerText.isEmpty())
            answer(&scope, answerText);

        const QStringList words = command.split(' ');
        // Must come before selected(), which adds companions according to this flag. The renames
        // below don't use the selection and depend on the flag alone.
        CompanionFiles::instance()->useForOther = words.last() != "alone";
        ItemSelection selection = selected(model, words[1]);
        if (words[0] == "delete") {
            // selected() may have added a sidecar or JPEG that a picture outside the selection
            // also uses. Those are taken out again here, or deleting a.jpg would take a.xmp away
            // from a.dng.
            selection.removeSharedCompanions();
            model.deleteIndexes(selection, false);
        } else if (words[0] == "move") {
            MyFileDialog().moveFiles(selection, folder + "to/");
        } else if (words[0] == "cut") {
            // The clipboard holds only paths.
            dropItemsIntoFolder(nullptr, ItemSelection::fromPaths(selection.filePaths()), folder + "to/", DropMoves);
        } else if (words[0] == "copy") {
            MyFileDialog().copyFiles(selection, folder + "to/");
        } else if (words[0] == "paste") {
            // Unlike for "cut", the selection is passed on with its model.
            dropItemsIntoFolder(nullptr, selection, folder + "to/", DropCopies);
        } else if (words[0] == "rename") {
            QVERIFY(model.renameRow(model.findRow(words[1]), words[2]));
        } else {
            QVERIFY(model.batchRename({ { model.findRow(words[1]), words[2] } }));
        }
        QTEST(contents("from/"), "from");
        QTEST(contents("to/"), "to");
    }

    void aCardGetsWhatLiesBehindLinks_data()
    {
        // "photos" are the chosen names in "from/", "present" is what already lies on the card,
        // and "copied" is what must be there after copying. The answer "full" isn't a button: it
        // stands for a card on which the sidecar finds no room.
        QTest::addColumn<QString>("photos");
        QTest::addColumn<QString>("present");
        QTest::addColumn<QString>("answerText");
        QTest::addColumn<QString>("copied");

        const QString both = "a.jpg=a.jpg a.xmp=a.xmp";
        const auto add
            = [](const char *name, const char *photos, const char *present, const char *answer, const QString &copied) {
                  QTest::newRow(name) << QString(photos) << QString(present) << QString(answer) << copied;
              };
        add("empty", "a.jpg", "", "", both);
        add("skip", "a.jpg", "a.xmp", "pbSkip", "a.xmp=old");
        add("replace", "a.jpg", "a.xmp", "pbReplace", both);
        add("replace both", "a.jpg", "a.jpg a.xmp", "pbReplace", both);
        add("other name", "a.dng a.jpg", "a.xmp", "pbRename b", "a.xmp=old b.dng=a.dng b.jpg=a.jpg b.xmp=a.xmp");
        add("replace a pair", "a.dng a.jpg", "a.dng a.jpg a.xmp", "pbReplace", "a.dng=a.dng " + both);
        // The same rule as between ordinary folders: a.xmp on the card belongs to a.dng, so the
        // sidecar of the JPEG arrives as a.jpg.xmp, and nothing has to be asked.
        add("beside a raw file", "a.jpg", "a.dng a.xmp", "", "a.dng=old a.jpg=a.jpg a.jpg.xmp=a.xmp a.xmp=old");
        add("no room for the sidecar", "a.jpg", "", "full", "a.jpg=a.jpg");
    }

    // As if all lay where the links are, with the same questions.
    void aCardGetsWhatLiesBehindLinks()
    {
        QFETCH(QString, photos);
        QFETCH(QString, present);
        QFETCH(QString, answerText);
        const bool isFull = answerText == "full";
        // Answers what is on the card, and which photos are left.
        const auto transfer = [&](bool areLinks, bool moves, bool asFolder) {
            // Held in memory, this is normally another file system than the test folder. A move
            // then can't be a mere rename: it has to copy and then delete.
            const QTemporaryDir disk("/dev/shm/companions-XXXXXX");
            const QString to = disk.path() + (asFolder ? "/from/" : "/");
            for (const QString &name : present.split(' ', Qt::SkipEmptyParts))
                testing::writeFile(to + name, "to/" + name.toUtf8());
            // The call before may have left links or files here, and a file of the other kind
            // under the same name would spoil the comparison.
            QDir(folder + "from").removeRecursively();
            QDir().mkpath(folder + "from");
            // The names behind the links have the base "photo", those of the links "a". No link
            // leads to the sidecar: it must be found as library/photo.xmp beside the target of the
            // link and arrive as a.xmp.
            const QString place = folder + (areLinks ? "library/photo." : "from/a.");
            // When the card is to be full, this is just over 3 MiB, more than the 2 MiB allowed
            // below, while the photos of a few bytes still fit.
            testing::writeFile(place + "xmp", QByteArray(isFull ? 3 << 20 : 1, ' ') + "/a.xmp");
            QStringList chosen;
            for (const QString &name : photos.split(' ')) {
                testing::writeFile(place + name.section('.', 1), name.toUtf8());
                if (areLinks)
                    QFile::link("../library/photo." + name.section('.', 1), folder + "from/" + name);
                chosen.append(folder + "from/" + name);
            }
            // With a folder, the links are met while walking through it instead of being chosen
            // one by one. The files then arrive below "from/" on the card.
            const auto selection = ItemSelection::fromPaths(asFolder ? QStringList(folder + "from") : chosen);

            QObject scope;
            answer(&scope, answerText);
            testing::whileShown<QMessageBox>(&scope, [](QMessageBox *merge) { merge->buttons().last()->click(); });
            testing::whileShown<QtOtherDialog>(&scope, [](QtOtherDialog *full) { full->done(QtOtherDialog::Skip); });
            // Set after the files have been written, because the large sidecar wouldn't fit under
            // this limit either. RLIM_INFINITY means no limit.
            const testing::FullDisk full(isFull ? 2 << 20 : RLIM_INFINITY);
            // Links are refused from here on, and no earlier: QFile::link above needs them.
            // Leaving the function restores the flag for the next call.
            const QScopedValueRollback<bool> card(knowsLinks, false);
            moves ? MyFileDialog().moveFiles(selection, disk.path()) : MyFileDialog().copyFiles(selection, disk.path());
            // contents() puts the test folder before its argument, so the place on the card is
            // given relative to that folder. The names that follow show whether a move has taken
            // the photos or links away and a copy has left them.
            return QStringList{ contents(QDir(folder).relativeFilePath(to) + '/') }
            + QDir(folder + "from").entryList({ "*.jpg", "*.dng" });
        };
        for (const bool asFolder : { false, true }) {
            QTEST(transfer(true, false, asFolder).first(), "copied");
            // Taken after a mere copy, as the state the library must still have in the end.
            const QString library = contents("library/");
            // Links and real files must give the same card and leave the same names behind, for
            // copying as for moving.
            for (const bool moves : { false, true })
                QCOMPARE(transfer(true, moves, asFolder), transfer(false, moves, asFolder));
            // Moving a link may remove the link, but not the photo or sidecar behind it. The last
            // move isn't followed by anything that writes to the library again, so a loss would be
            // seen here.
            QCOMPARE(contents("library/"), library);
        }
    }

    void aLinkMovesWithItsPhoto()
    {
        make("from/a.jpg from/a.xmp");
        // The link leads to a photo that is moved in the same go. If a.jpg were deleted before
        // b.jpg had been read, the link would lead nowhere. On the card b.jpg has to be a file of
        // its own, with a copy of the sidecar under its name.
        QVERIFY(QFile::link("a.jpg", folder + "from/b.jpg"));
        const QTemporaryDir disk("/dev/shm/companions-XXXXXX");
        const QScopedValueRollback<bool> card(knowsLinks, false);
        MyFileDialog().moveFiles(
            ItemSelection::fromPaths({ folder + "from/a.jpg", folder + "from/b.jpg" }), disk.path());
        QCOMPARE(contents(QDir(folder).relativeFilePath(disk.path()) + '/'),
            "a.jpg=a.jpg a.xmp=a.xmp b.jpg=a.jpg b.xmp=a.xmp");
        // QDir::System also lists links that lead nowhere. Without it, a b.jpg left behind after
        // a.jpg has gone would be overlooked.
        QVERIFY(QDir(folder + "from").isEmpty(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot));
    }

    void aCardGetsNoLinkedFolders()
    {
        make("library/a best/");
        // Just the first link leads to a file. Two lead to folders, of which ".." contains "best"
        // itself, so following it would have no end, and two can't be resolved at all.
        const char *const links[][2] = { { "../library/a", "a" }, { "gone", "gone" }, { "../library", "folder" },
            { "..", "up" }, { "circle", "circle" } };
        for (const auto &[target, name] : links)
            QVERIFY(QFile::link(target, folder + "best/" + name));
        // Copying has to come first, since it leaves "best" as it was. The move afterwards takes
        // the link "a" away.
        for (const bool moves : { false, true }) {
            const QTemporaryDir disk("/dev/shm/companions-XXXXXX");
            const ItemSelection best = ItemSelection::fromPaths({ folder + "best" });
            QObject scope;
            int asked = 0;
            // Counts the questions and skips what each one is about, so that the transfer goes on
            // to the next link.
            testing::whileShown<QtOtherDialog>(&scope, [&](QtOtherDialog *dialog) {
                ++asked;
                dialog->done(QtOtherDialog::Skip);
            });
            const QScopedValueRollback<bool> card(knowsLinks, false);
            moves ? MyFileDialog().moveFiles(best, disk.path()) : MyFileDialog().copyFiles(best, disk.path());
            // Nobody knows how much lies behind one.
            QCOMPARE(asked, 4);
            // The file behind "a" has arrived, and nothing of the four others, not even a broken
            // link, which QDir::System would show.
            QCOMPARE(QDir(disk.path() + "/best").entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot),
                QStringList("a"));
            QCOMPARE(contents("library/"), "a=a");
            // The link is gone after a move and still a link after a copy. The line before makes
            // sure that its target has survived both.
            QCOMPARE(QFileInfo(folder + "best/a").isSymLink(), !moves);
        }
    }

    // The copies have gone with their drive.
    void originalsThatStayKeepTheirMarks()
    {
        make("from/a.jpg from/a.xmp to/");
        ItemModel model;
        model.openFolder(folder + "from/");
        // Puts the rating into the catalogue under the path in "from/", where it is looked up
        // again at the end.
        model.setRatingAt(model.findRow("a.jpg"), 4);
        MyFileDialog move;
        // The copies vanish as soon as the copier reports that it is done. The move must notice
        // this before it deletes the originals or hands their marks on to the new paths.
        connect(move.findChild<QtFileCopier *>(), &QtFileCopier::done, &move, [this] {
            for (const char *copy : { "to/a.jpg", "to/a.xmp" })
                QFile::remove(folder + copy);
        });
        move.moveFiles(selected(model, "a.jpg"), folder + "to/");
        delete QApplication::activeModalWidget(); // names the files
        QCOMPARE(contents("from/"), "a.jpg=a.jpg a.xmp=a.xmp");
        int rating = 0, label = 0;
        bool tagged = false;
        CDB::instance()->getRatingColorTag(folder + "from/a.jpg", rating, label, tagged);
        QCOMPARE(rating, 4);
    }

    // Stars are written behind the user's back.
    void starsOfJustNowGoAlong()
    {
        // Many photos, so that the sidecars are hardly all written when the transfer starts. It
        // has to wait for them or take the missing ones along.
        constexpr int count = 40;
        MetadataUpdateOptions &options = MyThumbSettings::instance()->metadataOptions;
        options.updateSidecar = options.xmpRating = true;
        for (const bool moves : { false, true }) {
            make("from/ to/");
            QStringList photos;
            ItemModel::Rows rows;
            for (int i = 0; i < count; ++i) {
                photos.append(QString("%1from/%2.jpg").arg(folder).arg(i));
                // All rows are rated, so it doesn't matter in which order the model has sorted
                // "0.jpg", "1.jpg" and "10.jpg".
                rows.append(i);
                makePicture(QString("from/%1.jpg").arg(i), 16, 16);
            }
            ItemModel model;
            model.openFolder(folder + "from/");
            model.setRating(rows, 4);
            const ItemSelection chosen = ItemSelection::fromPaths(photos);
            moves ? MyFileDialog().moveFiles(chosen, folder + "to") : MyFileDialog().copyFiles(chosen, folder + "to");
            // All 40 sidecars must have arrived.
            QCOMPARE(QDir(folder + "to").entryList({ "*.xmp" }).size(), count);
            // After a move none may be left, and none may appear again in "from/" because a rating
            // was written late to the old path. After a copy all 40 are there.
            QCOMPARE(QDir(folder + "from").entryList({ "*.xmp" }).size(), moves ? 0 : count);
            QVERIFY(QDir(folder + "to").removeRecursively());
        }
    }

    // A phone was still sending the film, or another program has saved its edits. The shot stays as a whole.
    void whatHasChangedSinceItWasCopiedStays_data()
    {
        QTest::addColumn<QString>("otherDisk");
        QTest::newRow("same disk") << QString();
        QTest::newRow("another disk") << "/dev/shm/companions-XXXXXX";
    }

    void whatHasChangedSinceItWasCopiedStays()
    {
        QFETCH(QString, otherDisk);
        // An empty value makes a folder inside the test folder, on the same file system as the
        // originals, where a move could be a rename.
        const QTemporaryDir target(otherDisk.isEmpty() ? folder + "XXXXXX" : otherDisk);
        // Writes a new file and puts it over the old one, as programs do that save in one step.
        // std::rename replaces an existing file on Unix, which QFile::rename refuses to do.
        const auto change = [this](const QString &name) {
            testing::writeFile(folder + "new", "more");
            std::rename(qPrintable(folder + "new"), qPrintable(folder + "from/" + name));
        };
        // The new content has no slash, so contents() shows it whole, as "more".
        const QString left = "a.jpg=a.jpg a.xmp=more";
        make("from/a.jpg from/a.xmp from/b.jpg from/b.xmp");
        {
            MyFileDialog move;
            // The change falls between copying and deleting. Just a.xmp differs from its copy, but
            // a.jpg has to stay with it, while the pair with b goes.
            connect(move.findChild<QtFileCopier *>(), &QtFileCopier::done, &move, [=] { change("a.xmp"); });
            move.moveFiles(ItemSelection::fromPaths({ folder + "from/a.jpg", folder + "from/b.jpg" }), target.path());
        }
        delete QApplication::activeModalWidget(); // names the files
        QCOMPARE(contents("from/"), left);
        // All four copies remain in the target, also those of the shot whose originals have
        // stayed.
        QCOMPARE(QDir(target.path()).entryList(QDir::Files).size(), 4);

        // Brings back b.jpg, which has been moved away, and the first content of a.xmp. The photo
        // a.jpg is still there from before.
        make("from/a.xmp from/b.jpg");
        QVector<MyFileDialog::Transfer> files;
        // Now the steps are called one by one, with a list made by hand. Its last value is true
        // for b.jpg alone, while a.jpg and a.xmp belong together as one shot.
        for (const QString name : { "a.jpg", "a.xmp", "b.jpg" })
            files.append({ folder + "from/" + name, target.path() + "/import/" + name, false, false, name[0] == 'b' });
        QVERIFY(QDir(target.path()).mkdir("import"));
        MyFileDialog().transferFiles(&files, true);
        // Has to lie between the two calls: what is deleted must depend on the state of the
        // originals at the time of deleting.
        change("a.xmp");
        // The two are a.jpg and a.xmp, which stay. Only b.jpg is deleted.
        QCOMPARE(MyFileDialog::deleteSources(files).size(), 2);
        QCOMPARE(contents("from/"), left);
        QCOMPARE(QDir(target.path() + "/import").entryList(QDir::Files).size(), 3);
    }

    void batchRenameWithoutRoomForTheDescription()
    {
        make("from/a.jpg from/b.jpg");
        const QString text = "The description of the second photo, longer than what still fits on the disk";
        // Written before the disk is full, because it needs room itself.
        DescriptionFile().setDescription(folder + "from/b.jpg", text);
        ItemModel model;
        model.openFolder(folder + "from/");
        {
            // Renaming takes no room, but writing the description under its new name does. The
            // inner block ends the shortage before the results are checked.
            const testing::FullDisk full;
            QVERIFY(!model.batchRename({ { model.findRow("a.jpg"), "c.jpg" }, { model.findRow("b.jpg"), "d.jpg" } }));
        }
        // The batch counts as a whole: a.jpg has no description and could have been renamed, but
        // it has its old name as well.
        QCOMPARE(QDir(folder + "from/").entryList({ "*.jpg" }, QDir::Files), QStringList({ "a.jpg", "b.jpg" }));
        // The description is still complete under the old name, so the failed writing hasn't cut
        // off the file that holds it.
        QCOMPARE(DescriptionFile().description(folder + "from/b.jpg"), text);
    }
};

TEST_CLASS(CompanionsTest)
#include "companions_test.moc"
