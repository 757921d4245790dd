// A photo and its sidecar are written in turns, here and by other programs: what was set last is to be shown.
#include "items/operations/filewriters.h"
#include "metadata/exiftool/exiftool.h"
#include "metadata/sidecarfile.h"
#include "metadata/writing/photometadata.h"
#include "metadata/writing/sidecars.h"
#include "metadata/writing/xmpfields.h"
#include "metadata/xmp/xmpmetadata.h"
#include "metadata/xmp/xmpsupport.h"
#include "tests/items/model/modeltesting.h"
#include "tests/metadata/xmp/packets.h"

#include <QSettings>

using Texts = QVariantMap;

class NewerTextsTest : public ModelTestBase {
    Q_OBJECT

    static MetadataUpdateOptions &options() { return MyThumbSettings::instance()->metadataOptions; }
    QString photo() const { return folder + "a.jpg"; }
    QString sidecar() const { return folder + "a.xmp"; }

    static void setTexts(XmpMetadata &xmp, const Texts &texts)
    {
        for (auto text = texts.begin(); text != texts.end(); ++text) {
            if (text.key() == "dc.subject")
                xmp.setKeywords(text->toStringList(), {});
            else
                xmp.setValue(text.key(), text->toString());
        }
    }

    // As another program does it, which knows the one place alone.
    void setElsewhere(const QString &path, const Texts &texts) const
    {
        EditedMetadata metadata = path == sidecar() ? readSidecarMetadata(path) : readEmbeddedMetadata(path);
        XmpMetadata xmp(metadata.blocks);
        setTexts(xmp, texts);
        QVERIFY(xmp.save(&metadata.blocks));
        const QByteArray packet = metadata.blockData(ZOV_BLOCK_XMP);
        if (path == sidecar())
            QVERIFY(testing::writeFile(path, packet));
        else
            QCOMPARE(writeXmpToFile(path, packet), 0);
    }

    QString second() const { return photo() + ".xmp"; }
    void setInSecond(const Texts &texts) const
    {
        EditedMetadata metadata = readSidecarMetadata(second());
        XmpMetadata xmp(metadata.blocks);
        setTexts(xmp, texts);
        QVERIFY(xmp.save(&metadata.blocks));
        QVERIFY(testing::writeFile(second(), metadata.blockData(ZOV_BLOCK_XMP).replace("Exempi", "Exiv2")));
    }

    // Former versions noted the photo's texts alone, or one checksum of what both say together.
    bool writeFormerNote(const QByteArray &kind) const
    {
        const auto packet = xmp::parse(testing::readFile(sidecar()));
        const auto ofSecond = packet->property(xmp::ownSchema, "lastWrittenBeside");
        packet->removeProperty(xmp::ownSchema, "lastWrittenBeside");
        if (kind == "both")
            packet->setProperty(xmp::ownSchema, "lastWritten", ofSecond->value + " second=/");
        return testing::writeFile(sidecar(), packet->serialize());
    }

    void setHere(const Texts &texts) const
    {
        QVERIFY(writeXmpFields(photo(), texts, options(), XmpAlsoIptc) != Written::Failed);
    }

    QString shown(const char *key) const { return XmpMetadata(readMetadata(photo()).blocks).value(key); }

    // What counts where the sidecar remembers nothing
    struct Rule {
        void step(char who, const QString &value, bool withSidecars)
        {
            const QString shown = this->shown();
            if (who == 'P')
                inPhoto = value;
            if (who == 'S')
                inSidecar = value;
            if (who == 'H' && !withSidecars)
                inPhoto = value;
            if (who == 'H' && (withSidecars || hasSidecar))
                inSidecar = value;
            if (who == 'h' && withSidecars && !hasSidecar)
                inSidecar = shown;
            hasSidecar |= who == 'S' || who == 's' || (withSidecars && (who == 'H' || who == 'h'));
        }
        QString shown() const { return inSidecar.isEmpty() ? inPhoto : inSidecar; }

        QString inPhoto, inSidecar;
        bool hasSidecar = false;
    };

    struct Start {
        const char *photo, *sidecar;
        bool hasSidecar;
    };

    static Texts marked(const QString &value)
    {
        return { { "xmp.Rating", value }, { "dc.title", value }, { "photoshop.City", value } };
    }

    // Answers what was set last. Each step is one letter, as below.
    QString play(const QString &story, const Start &start, Rule *rule)
    {
        makePicture("a.jpg", 16, 16);
        if (*start.photo)
            setElsewhere(photo(), marked(start.photo));
        if (start.hasSidecar)
            setElsewhere(sidecar(), *start.sidecar ? marked(start.sidecar) : Texts{ { "xmp.Nickname", "x" } });
        *rule = { start.photo, start.sidecar, start.hasSidecar };
        QString last = rule->shown();
        for (int i = 0; i < story.size(); ++i) {
            const QChar who = story[i].toUpper();
            const QString value = QString::number(3 + i);
            const Texts change = story[i].isUpper() ? marked(value) : Texts{ { "photoshop.Headline", value } };
            if (who == 'H')
                setHere(change);
            else
                setElsewhere(who == 'P' ? photo() : sidecar(), change);
            rule->step(story[i].toLatin1(), value, options().updateSidecar);
            last = story[i].isUpper() ? value : last;
        }
        return last;
    }

    void addFaceElsewhere(const QString &name, double place) const
    {
        EditedMetadata metadata = readEmbeddedMetadata(photo());
        XmpMetadata xmp(metadata.blocks);
        xmp.changeFaces({ { {}, { 0, { place, 0.2, 0.1, 0.1 }, name } } }, { 16, 16 });
        QVERIFY(xmp.save(&metadata.blocks));
        QCOMPARE(writeXmpToFile(photo(), metadata.blockData(ZOV_BLOCK_XMP)), 0);
    }

private slots:
    void init() { reset(); }

    // H, h: the text or another one is set here; P, p: in the photo; S, s: in the sidecar.
    void whatWasSetLastIsShown()
    {
        const Start starts[] = { { "", "", false }, { "1", "", true }, { "", "1", true }, { "1", "2", true } };
        const QString steps = "HhPpSs";
        QStringList spoiled;
        int wrongBefore = 0, wrong = 0;
        for (int number = 0; number < 6 * 6 * 6 * 2; ++number) {
            const QString story = steps.mid(number % 6, 1) + steps[number / 6 % 6] + steps[number / 36 % 6];
            if (std::count_if(story.begin(), story.end(), [](QChar who) { return who.isUpper(); }) < 2)
                continue;
            for (const Start &start : starts) {
                reset();
                options().updateSidecar = number >= 6 * 6 * 6;
                Rule rule;
                const QString last = play(story, start, &rule);
                const bool wasRight = rule.shown() == last;
                wrongBefore += !wasRight;
                const QString now = shown("xmp.Rating") + shown("dc.title") + shown("photoshop.City");
                const bool isRight = now == last + last + last;
                wrong += !isRight;
                if (wasRight && !isRight)
                    spoiled.append(QString("%1 %2 %3: %4").arg(number).arg(story, start.photo, now));
            }
        }
        QVERIFY2(spoiled.isEmpty(), qPrintable(spoiled.join('\n')));
        QVERIFY2(wrong < wrongBefore * 2 / 3, qPrintable(QString("%1 of %2").arg(wrong).arg(wrongBefore)));
    }

    // Here "X" is taken away and "Here" added, which the photo doesn't know.
    void listsKeepWhatEitherSideHasAdded()
    {
        const std::pair<const char *, const char *> cases[] = { { "Own,X", "Own, Here" }, { "", "Own, Here" },
            { "Own,X,New", "Own, Here, New" }, { "X,New", "Here, New" } };
        for (const auto &[inPhoto, wanted] : cases) {
            reset();
            options().updateSidecar = true;
            makePicture("a.jpg", 16, 16);
            setElsewhere(photo(), { { "dc.subject", QStringList{ "Own", "X" } } });
            setHere({ { addedKeywordsKey, "Here" }, { removedKeywordsKey, "X" } });
            setElsewhere(photo(), { { "dc.subject", QString(inPhoto).split(',', Qt::SkipEmptyParts) } });
            QCOMPARE(shown("dc.subject"), wanted);
            // Also once the sidecar has been written again
            setHere({ { "xmp.Rating", 3 } });
            QCOMPARE(XmpMetadata(sidecar()).value("dc.subject"), wanted);
        }

        addFaceElsewhere("Ann", 0.1);
        QVERIFY(writeRegions(
                    photo(),
                    [](XmpMetadata &xmp) {
                        xmp.changeFaces({ { {}, { 0, { 0.4, 0.2, 0.1, 0.1 }, "Bob" } } }, { 16, 16 });
                    },
                    options())
            != Written::Failed);
        addFaceElsewhere("Cid", 0.7);
        QStringList names;
        for (const FaceRegion &face : XmpMetadata(readMetadata(photo()).blocks).regions())
            names.append(face.name);
        names.sort();
        QCOMPARE(names, QStringList({ "Ann", "Bob", "Cid" }));
    }

    // The photo's list counts as long as the sidecar has none.
    void aSidecarWithoutKeywordsHidesNone()
    {
        makePicture("a.jpg", 16, 16);
        setElsewhere(photo(), { { "dc.subject", QStringList{ "Sea", "Sky" } } });
        setElsewhere(sidecar(), { { "xmp.Nickname", "x" } });
        setHere({ { "xmp.Rating", 3 } });
        setElsewhere(photo(), { { "dc.subject", QStringList{ "Sea", "Beach" } } });
        QCOMPARE(shown("dc.subject"), "Sea, Beach");
        setHere({ { "xmp.Rating", 4 } });
        QCOMPARE(shown("dc.subject"), "Sea, Beach");
    }

    // IPTC data in an old code page, which another program has written anew in UTF-8
    void anOldTextIsNoNewsOnceItCanBeRead()
    {
        makePicture("a.jpg", 16, 16);
        ExifTool *tool = ExifTool::instance();
        tool->run(photo(), { "-charset", "iptc=latin", "-IPTC:Caption-Abstract=K\xC3\xB6ln", "-overwrite_original" });
        QVERIFY(tool->succeeded());
        setElsewhere(sidecar(), { { "dc.description", "New" }, { "xmp.Rating", "1" } });
        setHere({ { "xmp.Rating", 3 } });
        tool->run(photo(),
            { "-charset", "iptc=latin", "-tagsFromFile", "@", "-IPTC:all", "-codedCharacterSet=utf8",
                "-overwrite_original" });
        QVERIFY(tool->succeeded());
        setElsewhere(photo(), { { "xmp.Rating", "5" } });
        QCOMPARE(shown("dc.description"), "New");
        QCOMPARE(shown("xmp.Rating"), "5");
    }

    // Another program has written the IPTC data in an old code page, and left out the XMP data.
    void aTextThatCannotBeReadHasNotGone()
    {
        makePicture("a.jpg", 16, 16);
        ExifTool *tool = ExifTool::instance();
        tool->run(photo(),
            { "-charset", "iptc=utf8", "-IPTC:Keywords=K\xC3\xB6ln", "-IPTC:Keywords=Sea", "-codedCharacterSet=utf8",
                "-overwrite_original" });
        QVERIFY(tool->succeeded());
        setElsewhere(sidecar(), { { "dc.subject", QStringList{ "K\u00F6ln", "Sea" } } });
        setHere({ { "xmp.Rating", 3 } });
        tool->run(photo(),
            { "-charset", "iptc=latin", "-XMP:all=", "-tagsFromFile", "@", "-IPTC:all",
                "-codedCharacterSet=", "-overwrite_original" });
        QVERIFY(tool->succeeded());
        QCOMPARE(shown("dc.subject"), "K\u00F6ln, Sea");
        // Nor has what the XMP data never told.
        setElsewhere(photo(), { { "dc.subject", QStringList{ "Sea" } } });
        QCOMPARE(shown("dc.subject"), "K\u00F6ln, Sea");
    }

    // The raw file and its JPEG may share the sidecar, and a renamed one may speak for another photo.
    void aNoteSpeaksForItsPhotoAlone()
    {
        makePicture("a.jpg", 16, 16);
        options().updateSidecar = true;
        setHere({ { "dc.title", "First" } });
        QVERIFY(testing::readFile(sidecar()).contains("lastWritten>jpg "));
        makePicture("a.png", 16, 16);
        QVERIFY(QFile::remove(photo()));
        EditedMetadata metadata;
        XmpMetadata xmp(metadata.blocks);
        xmp.setValue("dc.title", "Own");
        QVERIFY(xmp.save(&metadata.blocks));
        QCOMPARE(writeXmpToFile(folder + "a.png", metadata.blockData(ZOV_BLOCK_XMP)), 0);
        const EditedMetadata read = readMetadata(folder + "a.png");
        QCOMPARE(XmpMetadata(read.blocks).value("dc.title"), "First");
        QVERIFY(!read.blockData(ZOV_BLOCK_XMP).contains("lastWritten"));
    }

    // darktable reads "a.xmp" when it takes the photo in, and writes "a.jpg.xmp" from then on.
    void aSecondSidecarCountsLikeThePhoto()
    {
        const auto marks
            = [&] { return shown("xmp.Rating") + ' ' + shown("dc.title") + ' ' + shown("photoshop.City"); };
        makePicture("a.jpg", 16, 16);
        options().updateSidecar = true;
        setHere({ { "dc.title", "First" }, { "xmp.Rating", 5 } });
        setInSecond(
            { { "dt.xmp_version", 5 }, { "xmp.Rating", 1 }, { "dc.title", "First" }, { "photoshop.City", "Oslo" } });
        QCOMPARE(marks(), "5 First Oslo");
        setInSecond({ { "dc.title", "Second" } });
        QCOMPARE(marks(), "5 Second Oslo");
        setHere({ { "dc.title", "Third" }, { "photoshop.City", "" } });
        QCOMPARE(marks(), "5 Third ");
        setInSecond({ { "xmp.Rating", 2 } });
        QCOMPARE(marks(), "2 Third ");
        setHere({ { "xmp.Rating", 4 } });
        QCOMPARE(marks(), "4 Third ");
        QVERIFY(testing::writeFile(second(), "<x:xmpmeta"));
        QCOMPARE(marks(), "4 Third ");
        setHere({ { "xmp.Rating", 3 } });
        QCOMPARE(marks(), "3 Third ");
    }

    // darktable begins "a.jpg.xmp" with one author, one language, numbers for colours, and each level of a keyword.
    void whatDarktableRepeatsIsNoNews()
    {
        const auto write = [](const QString &path, const QByteArray &properties) {
            return testing::writeFile(path,
                "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
                "<rdf:Description rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/'"
                " xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:lr='http://ns.adobe.com/lightroom/1.0/'"
                " xmlns:darktable='http://darktable.sf.net/'>"
                    + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>");
        };
        const auto caption = [](const QByteArray &languages) {
            return "<dc:description><rdf:Alt>" + languages + "</rdf:Alt></dc:description>";
        };
        const auto ofDarktable = [&](const QByteArray &colour, const QByteArray &title, const QByteArrayList &words) {
            return write(second(),
                "<darktable:xmp_version>5</darktable:xmp_version><xmp:Rating>4</xmp:Rating>"
                    + testing::xmpArray("darktable:colorlabels", "Seq", { colour })
                    + testing::xmpArray("dc:creator", "Seq", { "Bob" })
                    + caption("<rdf:li xml:lang='x-default'>Harbour</rdf:li>")
                    + "<dc:title><rdf:Alt><rdf:li xml:lang=" + "'x-default'>" + title + "</rdf:li></rdf:Alt></dc:title>"
                    + testing::xmpArray("dc:subject", "Bag", words)
                    + testing::xmpArray("lr:hierarchicalSubject", "Bag", { "Norway", "Places|Norway" }));
        };
        const auto all = [this] {
            const XmpMetadata xmp(sidecar());
            QStringList flat, paths;
            xmp.keywords(flat, paths);
            return QStringList{ xmp.value("dc.creator"), xmp.value("dc.description"), xmp.value("dc.title"),
                xmp.value("xmp.Label"), flat.join(','), paths.join(',') }
                .join('/');
        };
        QSettings none(folder + "none.ini", QSettings::IniFormat);
        options().load(none);
        makePicture("a.jpg", 16, 16);
        setElsewhere(photo(), { { "xmp.Label", "Yellow" } });
        QVERIFY(write(sidecar(),
            "<xmp:Label>Red</xmp:Label>" + testing::xmpArray("dc:creator", "Seq", { "Ann", "Bob" })
                + caption("<rdf:li xml:lang='x-default'>Hafen</rdf:li><rdf:li xml:lang='en'>Harbour</rdf:li>")
                + testing::xmpArray("dc:subject", "Bag", { "Norway" })
                + testing::xmpArray("lr:hierarchicalSubject", "Bag", { "Places|Norway" })));
        setHere({ { "xmp.Rating", 4 }, { "dc.title", "First" } });
        for (const char *colour : { "0", "1" }) { // the sidecar's or the photo's
            QFile::remove(second());
            setHere({ { "xmp.Rating", 2 } });
            QVERIFY(ofDarktable(colour, "First", { "Norway", "Places" }));
            setHere({ { "xmp.Rating", 3 } });
            QCOMPARE(all(), "Ann, Bob/Hafen, Harbour/First/Red/Norway/Places|Norway");
        }
        QVERIFY(ofDarktable("3", "Second", { "Norway", "Places", "Sea" }));
        setHere({ { "xmp.Rating", 5 } });
        QCOMPARE(all(), "Ann, Bob/Hafen, Harbour/Second/Blue/Norway,Sea/Places|Norway,Sea");
        // The photo's colour again, but chosen there
        QVERIFY(ofDarktable("1", "Second", { "Norway", "Places", "Sea" }));
        setHere({ { "xmp.Rating", 4 } });
        QCOMPARE(all(), "Ann, Bob/Hafen, Harbour/Second/Yellow/Norway,Sea/Places|Norway,Sea");
        // From now on its colour is an old one.
        setHere({ { colorLabelKey, 1 } });
        setHere({ { "xmp.Rating", 3 } });
        QCOMPARE(all(), "Ann, Bob/Hafen, Harbour/Second/Red/Norway,Sea/Places|Norway,Sea");
        setInSecond({ { "dc.creator", "Ann" } });
        setHere({ { "xmp.Rating", 2 } });
        QCOMPARE(all(), "Ann/Hafen, Harbour/Second/Red/Norway,Sea/Places|Norway,Sea");
    }

    // Who cleans up another program's sidecars keeps his own stars and texts.
    void photoAndSecondSidecarSpeakForThemselves()
    {
        const auto texts = [](const char *stars, const char *title, const char *keywords) {
            Texts all;
            if (*stars)
                all["xmp.Rating"] = stars;
            if (*title)
                all["dc.title"] = title;
            if (*keywords)
                all["dc.subject"] = QString(keywords).split(',');
            return all;
        };
        const auto ofDarktable = [](Texts texts) {
            texts["dt.xmp_version"] = 5;
            return texts;
        };
        const Texts none, inPhoto = texts("0", "File", "Sea,Sky"), theirs = texts("3", "Theirs", "Sea,Sky");
        const char kept[] = "4 Mine Sea, Sky, Own";
        const struct {
            const char *what;
            Texts second, secondLater, photoLater;
            const char *wanted;
            QByteArray formerNote = {};
        } cases[] = {
            { "stays", theirs, theirs, none, kept },
            { "goes", theirs, none, none, kept },
            { "loses its title", theirs, texts("3", "", "Sea,Sky"), none, kept },
            { "loses all but its title", theirs, texts("", "Theirs", ""), none, kept },
            { "loses its stars in darktable", ofDarktable(theirs), ofDarktable(texts("1", "Theirs", "Sea,Sky")), none,
                kept },
            { "gets stars", theirs, texts("5", "Theirs", "Sea,Sky"), none, "5 Mine Sea, Sky, Own" },
            { "gets a title", theirs, texts("3", "New", "Sea,Sky"), none, "4 New Sea, Sky, Own" },
            { "loses a keyword", theirs, texts("3", "Theirs", "Sea"), none, "4 Mine Sea, Own" },
            { "gets its first keyword", texts("3", "", ""), texts("3", "", "Beach"), none,
                "4 Mine Sea, Sky, Own, Beach" },
            { "comes later, with what the photo says", none, inPhoto, none, kept },
            { "comes later, with news", none, texts("5", "File", "Sea,Sky,Beach"), none,
                "5 Mine Sea, Sky, Own, Beach" },
            { "goes, and the photo gets stars", theirs, none, texts("5", "", ""), "5 Mine Sea, Sky, Own" },
            { "stays, and the photo gets a title", theirs, theirs, texts("", "New", ""), "4 New Sea, Sky, Own" },
            { "stays beside a note of the photo", theirs, theirs, none, kept, "photo" },
            { "goes beside a note of the photo", theirs, none, texts("5", "", ""), "5 Mine Sea, Sky, Own", "photo" },
            { "stays beside a note of both", theirs, theirs, none, kept, "both" },
            { "goes beside a note of both", theirs, none, none, kept, "both" },
        };
        options().updateSidecar = true;
        QStringList wrong;
        for (const auto &c : cases) {
            const auto setSecond = [&](const Texts &texts) {
                QFile::remove(second());
                if (!texts.isEmpty())
                    setInSecond(texts);
            };
            const auto marks
                = [&] { return shown("xmp.Rating") + ' ' + shown("dc.title") + ' ' + shown("dc.subject"); };
            QFile::remove(sidecar());
            makePicture("a.jpg", 16, 16);
            setElsewhere(photo(), inPhoto);
            setElsewhere(sidecar(), texts("4", "Mine", "Sea,Sky,Own"));
            setSecond(c.second);
            setHere({ { "photoshop.Headline", "Typed" } });
            if (!c.formerNote.isEmpty())
                QVERIFY(writeFormerNote(c.formerNote));
            setSecond(c.secondLater);
            setElsewhere(photo(), c.photoLater);
            const QString read = marks();
            // Also once the sidecar has been written again
            setHere({ { "photoshop.Headline", "Typed again" } });
            if (read != c.wanted || marks() != c.wanted)
                wrong.append(QString("%1: %2, then %3").arg(c.what, read, marks()));
        }
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join('\n')));
    }

    // The second sidecar isn't written, so what has been cleared or corrected stands there for good.
    void aSecondSidecarBringsNothingBack()
    {
        const auto savePicture = [this](const Texts &texts) {
            const EditedMetadata read = readMetadata(photo());
            EditedMetadata shown(read.blocks);
            XmpMetadata xmp(shown.blocks);
            setTexts(xmp, texts);
            QVERIFY(xmp.save(&shown.blocks));
            PictureTexts picture(photo(), read.blocks, shown.blocks);
            QCOMPARE(writeXmpToFile(photo(), picture.ofFile().blockData(ZOV_BLOCK_XMP)), 0);
            QVERIFY(picture.letSidecarFollow(photo()));
        };
        const Texts former = { { "dc.title", "Harbour" }, { "photoshop.City", "Oslo" },
            { "dc.subject", QStringList{ "Boat", "Sea" } } };
        const std::function<void(const Texts &)> ways[]
            = { [this](const Texts &texts) { setHere(texts); }, savePicture };
        for (const auto &change : ways) {
            for (const bool intoSidecar : { false, true }) {
                for (const Texts &inFirst : { former, Texts{ { "photoshop.Headline", "News" } } }) {
                    for (const QString &file : { sidecar(), second() })
                        QFile::remove(file);
                    makePicture("a.jpg", 16, 16);
                    setElsewhere(photo(), former);
                    setElsewhere(sidecar(), inFirst);
                    setInSecond(former);
                    options().updateSidecar = intoSidecar;
                    change({ { "dc.title", "" }, { "photoshop.City", "Rome" }, { "dc.subject", QStringList() } });
                    QCOMPARE(shown("dc.title") + shown("photoshop.City") + shown("dc.subject"), "Rome");
                }
            }
        }
    }

    // "a.png" would show the texts and stars of "a.jpg".
    void aNotedSidecarIsStillReadByItsPhotoAlone()
    {
        makePicture("a.jpg", 16, 16);
        options().updateSidecar = true;
        setHere({ { "dc.title", "First" } });
        makePicture("a.png", 16, 16);
        // Behind the first note, so that the second one would hide it.
        setElsewhere(sidecar(), { { "photoshop.SidecarForExtension", "JPG" } });
        setHere({ { "dc.title", "Second" } });
        QVERIFY(testing::readFile(sidecar()).contains("lastWritten>jpg "));
        QVERIFY(sidecarOf(photo(), options()).exists());
        QVERIFY(!sidecarOf(folder + "a.png", options()).exists());
        // A former version has named it in the note, too.
        QVERIFY(isSidecarOfAnother("<x:lastWritten>jpg photoshop:SidecarForExtension=1/1</x:lastWritten>"
                                   "<photoshop:SidecarForExtension>JPG</photoshop:SidecarForExtension>",
            "a.png", false));
    }
};

TEST_CLASS(NewerTextsTest)
#include "newertexts_test.moc"
