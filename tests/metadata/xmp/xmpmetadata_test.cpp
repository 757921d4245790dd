/*
 * Checks how XmpMetadata reads, edits and writes XMP packets, above all that a save keeps what the
 * edit did not touch. A test puts hand-written properties into Blocks, loads them through the head
 * of the list, edits the object and often saves into the same head, so that the result can be
 * searched as bytes or loaded again. Many tests run one such body over a table of packets and
 * expected results. Qt Test runs the slots in the order of their declaration, and the toolkit
 * carries what it has seen from one test to the next, so their order matters.
 */
#include "metadata/xmp/xmpmetadata.h"
#include "tests/metadata/xmp/packets.h"
#include "tests/support/testing.h"

using testing::Blocks;
using testing::xmpArray;

class XmpMetadataTest : public QObject {
    Q_OBJECT

private slots:
    // First, so that this is the first packet that the toolkit sees.
    void regionsWithForeignPrefixes()
    {
        // The prefixes r and a stand for namespaces that the keys below call mwg-rs and stArea, so
        // the regions are found only if the address counts and not the prefix. The second region
        // has neither a name nor a full area.
        const Blocks blocks(
            "<r:Regions xmlns:r='http://www.metadataworkinggroup.com/schemas/regions/'"
            " xmlns:a='http://ns.adobe.com/xmp/sType/Area#' rdf:parseType='Resource'><r:RegionList><rdf:Bag>"
            "<rdf:li rdf:parseType='Resource'><r:Name>Anna</r:Name><r:Area a:w='0.2' a:h='0.4' a:x='0.5' a:y='0.5'/></rdf:li>"
            "<rdf:li rdf:parseType='Resource'><r:Area a:x='0.25'/></rdf:li></rdf:Bag></r:RegionList></r:Regions>");
        XmpMetadata xmp(blocks.head);
        // The array has to exist before its first item can get a rectangle. The packet then holds
        // two lists of regions in different schemas.
        xmp.applyEdits({ { "MP.RegionInfo/MPRI:Regions", XmpEdit::CreateArray, {} } });
        xmp.setValue("MP.RegionInfo/MPRI.Regions[1]/MPReg.Rectangle", "0.1, 0.2, 0.3, 0.4");
        QList<FaceRegion> regions = xmp.regions();
        // Two and not three: while the mwg-rs list is there, the MP list isn't added to it.
        QCOMPARE(regions.size(), 2);
        QCOMPARE(regions[0].name, "Anna");
        // The stored x and y are the centre, the result has the top left corner: 0.5 - 0.2 / 2 =
        // 0.4 and 0.5 - 0.4 / 2 = 0.3.
        QCOMPARE(regions[0].rect, QRectF(0.4, 0.3, 0.2, 0.4));
        // Missing numbers count as 0, so with no width the centre 0.25 is also the left edge.
        QCOMPARE(regions[1].rect, QRectF(0.25, 0, 0, 0));

        // With the first list gone, the MP rectangle shows up. Its numbers are already left, top,
        // width and height. value(0) gives an empty region if there is none, so a failure is a
        // mismatch and not a crash.
        xmp.applyEdits({ { "mwg-rs.Regions", XmpEdit::Delete, {} } });
        QCOMPARE(xmp.regions().value(0).rect, QRectF(0.1, 0.2, 0.3, 0.4));
    }

    // A crop to the left half takes away only whom it has surely cut off.
    void whoMayStillBeOnThePictureStays()
    {
        const QByteArray item = "<rdf:li rdf:parseType='Resource'>";
        const QByteArray mwg = "<r:Regions xmlns:r='http://www.metadataworkinggroup.com/schemas/regions/'"
                               " xmlns:a='http://ns.adobe.com/xmp/sType/Area#' rdf:parseType='Resource'><r:RegionList>"
                               "<rdf:Bag>"
            + item + "<r:Name>Ann</r:Name>%</rdf:li></rdf:Bag></r:RegionList></r:Regions>";
        const QByteArray iptc = "<i:ImageRegion xmlns:i='http://iptc.org/std/Iptc4xmpExt/2008-02-29/'><rdf:Bag>" + item
            + "<i:PersonInImage><rdf:Bag><rdf:li>Ann</rdf:li></rdf:Bag></i:PersonInImage>%</rdf:li></rdf:Bag>"
              "</i:ImageRegion>";
        const QByteArray boundary = "<i:RegionBoundary rdf:parseType='Resource'>%</i:RegionBoundary>";
        const QByteArray corners = "<i:rbUnit>relative</i:rbUnit><i:rbVertices><rdf:Seq>" + item
            + "<i:rbX>0.7</i:rbX><i:rbY>0.1</i:rbY></rdf:li></rdf:Seq></i:rbVertices>";
        const QByteArray pixels = "<i:rbUnit>pixel</i:rbUnit><i:rbX>#</i:rbX><i:rbY>10</i:rbY><i:rbW>20</i:rbW>"
                                  "<i:rbH>20</i:rbH>";
        // Puts the text in place of the % of a frame. The frame is a copy, so the constants above
        // can serve several rows. The lambda below does the same for the # that stands for a
        // position.
        const auto fill = [](QByteArray frame, const QByteArray &text) { return frame.replace('%', text); };
        const auto at = [](QByteArray text, const char *place) { return text.replace('#', place); };
        const QByteArray area = "<r:Area a:x='#' a:y='20' a:w='20' a:h='20' a:unit='pixel'/>";
        const QByteArray mwgX = "mwg-rs.Regions/mwg-rs:RegionList[1]/mwg-rs:Area/stArea:x",
                         iptcBoundary = "Iptc4xmpExt.ImageRegion[1]/Iptc4xmpExt:RegionBoundary/Iptc4xmpExt:rb";
        // The first half of the width becomes the whole, so fractions double: a centre of 0.4
        // moves to 0.8 and stays, 0.8 would move to 1.6 and goes, even without a size. Pixels keep
        // their number, as the crop begins at the left edge: 40 of 200 is 0.2, doubled 0.4, which
        // is 40 of 100. A region without a position stays, and so does one given by corners, whose
        // 0.7 isn't even changed.
        const struct {
            QByteArray region, field;
            const char *left; // null when Ann goes
        } cases[] = {
            { fill(mwg, ""), mwgX, "" },
            { fill(mwg, "<r:Area a:x='0.4' a:y='0.5' a:w='0.1' a:h='0.1'/>"), mwgX, "0.8" },
            { fill(mwg, "<r:Area a:x='0.8' a:y='0.5' a:w='0.1' a:h='0.1'/>"), mwgX, nullptr },
            { fill(mwg, "<r:Area a:x='0.8' a:y='0.5'/>"), mwgX, nullptr },
            { fill(mwg, "<r:Area a:x='40' a:y='20' a:w='20' a:h='20'/>"), mwgX, "40" },
            { fill(mwg, at(area, "40")), mwgX, "40" },
            { fill(mwg, at(area, "160")), mwgX, nullptr },
            { fill(iptc, ""), iptcBoundary + "X", "" },
            { fill(iptc, fill(boundary, corners)), iptcBoundary + "Vertices[1]/Iptc4xmpExt:rbX", "0.7" },
            { fill(iptc, fill(boundary, at(pixels, "40"))), iptcBoundary + "X", "40" },
            { fill(iptc, fill(boundary, at(pixels, "160"))), iptcBoundary + "X", nullptr },
        };
        for (const auto &c : cases) {
            // The temporary Blocks frees its list at the end of this statement, so the object must
            // have taken all it needs from the packet by then.
            XmpMetadata xmp(Blocks(c.region).head);
            QCOMPARE(xmp.regions().size(), 1);
            // The sizes are those before and after the crop. The mapping works on fractions of the
            // picture: x and width double, y and height stay because the full height is kept.
            xmp.moveRegions({ 200, 100 }, { 100, 100 }, withoutCropped([](const QRectF &region) {
                return QRectF(region.x() * 2, region.y(), region.width() * 2, region.height());
            }));
            // An empty string is not null, so the rows with "" expect Ann to stay without a
            // position.
            QVERIFY2(xmp.regions().size() == (c.left ? 1 : 0), c.region);
            // A null pointer makes a null QString, which equals an empty one: where Ann goes, her
            // field must be gone too.
            QCOMPARE(xmp.value(c.field), QString(c.left));
        }
    }

    void damagedPacketStays()
    {
        // The title is never closed, so the packet is not well-formed XML. An edit on top of it
        // must not lead to a save that replaces the user's data with the little that could be
        // read.
        Blocks blocks("<dc:title>open");
        const QByteArray before = blocks.packet();
        XmpMetadata xmp(blocks.head);
        QVERIFY(!xmp.isValid());
        xmp.setRating(3);
        QVERIFY(!xmp.save(&blocks.head));
        QCOMPARE(blocks.packet(), before);
    }

    // As a photo editor wrote it for years
    void repeatedExifIsNoDamage()
    {
        // The same property stands twice with others in between. The first value, 300, wins over
        // 72, and dc:source shows that the rest is read as well.
        Blocks blocks("<exif:XResolution>300</exif:XResolution><dc:source>A</dc:source>"
                      "<exif:Flash rdf:parseType='Resource'></exif:Flash><exif:XResolution>72</exif:XResolution>");
        XmpMetadata xmp(blocks.head);
        QCOMPARE(xmp.value("exif.XResolution"), "300");
        xmp.setRating(3);
        QVERIFY(xmp.save(&blocks.head));
        // Loads what was written, so the checks below don't just see the values still in memory.
        xmp.load(blocks.head);
        QCOMPARE(xmp.value("dc.source"), "A");
        QCOMPARE(xmp.rating(), 3);
    }

    void aPropertyMayStandUnderBothNames()
    {
        // Both prefixes lead to a Rating, in namespaces that are equal but for the last slash.
        // Neither may push the other out when another property is edited.
        Blocks blocks("<ms:Rating>63</ms:Rating><exifTool:Rating>50</exifTool:Rating>");
        XmpMetadata xmp(blocks.head);
        QVERIFY(xmp.isValid());
        xmp.setValue("photoshop.City", "Vík");
        QVERIFY(xmp.save(&blocks.head));
        QVERIFY(blocks.packet().contains("63") && blocks.packet().contains("50"));
    }

    // Backup programs compare sizes, and the file may have to keep its date.
    void eachEditChangesTheSize()
    {
        Blocks blocks("<xmp:Rating>1</xmp:Rating>");
        // Each rating has one digit, so the value itself never changes the length, and the first
        // pass even writes the 1 that is already there. All 50 sizes must differ all the same,
        // each pass starting from the packet of the one before.
        QSet<int> sizes;
        for (int i = 0; i < 50; ++i) {
            XmpMetadata xmp(blocks.head);
            xmp.setRating(1 + i % 5);
            QVERIFY(xmp.save(&blocks.head));
            sizes.insert(blocks.packet().size());
        }
        QCOMPARE(sizes.size(), 50);
    }

    void writesSurviveSaving()
    {
        // There is no packet yet: loading from a null head gives an empty object that can be
        // edited, and the save adds the block.
        Blocks blocks;
        XmpMetadata xmp(blocks.head);
        xmp.setRating(5);
        // The short prefix ps must reach the same property as photoshop, under which it is read
        // below.
        xmp.setValue("ps.City", "Zürich");
        // Both paths end in k, which therefore stands in dc:subject only once, while the full
        // paths go to lr:hierarchicalSubject.
        xmp.setCategoryPaths({ "a|b|k", "x|k" });
        QVERIFY(xmp.save(&blocks.head));

        xmp.load(blocks.head);
        QCOMPARE(xmp.rating(), 5);
        // setRating also fills this second property, on a scale where five stars are 99.
        QCOMPARE(xmp.value("MicrosoftPhoto.Rating"), "99");
        QCOMPARE(xmp.value("photoshop.City"), "Zürich");
        QCOMPARE(xmp.values("dc.subject"), QStringList{ "k" });
        QCOMPARE(xmp.value("lr.hierarchicalSubject"), "a|b|k, x|k");
        // An empty text removes the property, so the list has no entry at all rather than one
        // empty entry.
        xmp.setValue("photoshop.City", "");
        QVERIFY(xmp.values("photoshop.City").isEmpty());
    }

    void namesOfOldStay()
    {
        const QByteArray text = "<rdf:Alt><rdf:li xml:lang='x-default'>Sea</rdf:li>"
                                "<rdf:li xml:lang='de'>Meer</rdf:li></rdf:Alt>";
        const QByteArray imageDescription = "<tiff:ImageDescription>" + text + "</tiff:ImageDescription>";
        // The last element is left open, and each row closes it with a date of its own, equal to
        // the first one or not.
        const QByteArray dates = "<exif:DateTimeDigitized>2001</exif:DateTimeDigitized><xmp:CreateDate>";
        // An edit of something else must leave old and new names as they are, even if their dates
        // disagree, and must not turn tiff:Artist into dc:creator. An edit of the property itself
        // ends the old name: with xmp.CreateDate set to "new", 2001 may be nowhere in the packet.
        // A new description replaces the default text alone, so "Meer" stays, now under
        // dc:description.
        const struct {
            QByteArray properties;
            const char *changedKey;
            QByteArrayList there, gone;
        } cases[] = {
            { dates + "2001</xmp:CreateDate>", "dc.source", { "exif:DateTimeDigitized>2001<", "CreateDate>2001<" },
                {} },
            { dates + "2001</xmp:CreateDate>", "xmp.CreateDate", { "xmp:CreateDate>new<" }, { "2001" } },
            { dates + "2002</xmp:CreateDate>", "dc.source", { "exif:DateTimeDigitized>2001<", "CreateDate>2002<" },
                {} },
            { "<tiff:Artist>Me</tiff:Artist>", "dc.source", { "<tiff:Artist>Me<" }, { "dc:creator" } },
            { imageDescription, "dc.source", { "<tiff:ImageDescription>", "\"x-default\">Sea<", ">Meer<" },
                { "dc:description" } },
            { imageDescription, "dc.description", { "<dc:description>", ">new<", ">Meer<" },
                { "tiff:ImageDescription" } },
        };
        for (const auto &c : cases) {
            Blocks blocks(c.properties);
            XmpMetadata xmp(blocks.head);
            xmp.setValue(c.changedKey, "new");
            QVERIFY(xmp.save(&blocks.head));
            for (const QByteArray &part : c.there)
                QVERIFY2(blocks.packet().contains(part), blocks.packet());
            // In every row, no name or text with "-kept" may be left in the saved packet.
            for (const QByteArray &part : c.gone + QByteArrayList{ "-kept" })
                QVERIFY2(!blocks.packet().contains(part), blocks.packet());
        }
    }

    // The toolkit overwrites the second of two languages, and drops the old one of two names for one thing.
    void whatIsNotChangedComesOutAsItWas()
    {
        // The text goes in unescaped, so that a row can pass a CDATA section or stray bytes as its
        // second language.
        const auto inLanguages = [](const QByteArray &name, const QByteArray &second) {
            return '<' + name + "><rdf:Alt><rdf:li xml:lang='x-default'>Meer</rdf:li><rdf:li xml:lang='en'>" + second
                + "</rdf:li></rdf:Alt></" + name + '>';
        };
        const QByteArray caption = inLanguages("dc:description", "Sea"),
                         oldCaption = inLanguages("tiff:ImageDescription", "Sea");
        // The second row has text that looks like markup and must come out as text, with its
        // brackets escaped. The third opens another description with the prefix t for tiff and
        // writes properties as attributes; "t:Artist=" inside the value of Make is no property. In
        // the last, \xE9 is a Latin-1 byte and not valid UTF-8: it must become é, and the control
        // character \x01 a space.
        const struct {
            QByteArray properties;
            QByteArrayList there;
        } cases[] = {
            { caption + oldCaption, { "<dc:description>", "<tiff:ImageDescription>", "\"x-default\">Meer<", ">Sea<" } },
            { inLanguages("dc:title", "<![CDATA[tiff:Artist-kept=\"<tiff:Artist>]]>"),
                { ">tiff:Artist-kept=\"&lt;tiff:Artist&gt;<", ">Meer<" } },
            { "</rdf:Description><rdf:Description rdf:about='' xmlns:t='http://ns.adobe.com/tiff/1.0/'"
              " t:Make = 'A t:Artist=' t:Artist = '\"B\"'>",
                { "<tiff:Artist>\"B\"<", "<tiff:Make>A t:Artist=<" } },
            { inLanguages("dc:title", "S\xE9\x01t\xE9") + inLanguages("exif:UserComment", "Sea"),
                { ">S\u00e9 t\u00e9<", ">Sea<" } },
        };
        for (const auto &c : cases) {
            for (const bool isWide : { false, true }) {
                Blocks blocks(c.properties);
                if (isWide) {
                    // Latin-1 turns each byte into one character, so the lone \xE9 becomes é,
                    // where reading it as UTF-8 would lose it. The size counts UTF-16 units of two
                    // bytes each.
                    const QString text = QString::fromLatin1(blocks.packet());
                    blocks.setPacket(QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2));
                }
                // The second pass loads what the first one saved, so the texts must also outlast a
                // rewrite of our own output. The ratings differ to make each pass a real change.
                for (const int stars : { 3, 4 }) {
                    XmpMetadata xmp(blocks.head);
                    xmp.setRating(stars);
                    QVERIFY(xmp.save(&blocks.head));
                    for (const QByteArray &part : c.there)
                        QVERIFY2(blocks.packet().contains(part), blocks.packet());
                    QVERIFY2(!blocks.packet().contains("x-empty"), blocks.packet());
                }
            }
        }
    }

    void unchangedValueKeepsItsLanguages()
    {
        const Blocks blocks("<dc:title><rdf:Alt><rdf:li xml:lang='x-default'>Sea</rdf:li>"
                            "<rdf:li xml:lang='de'>Meer</rdf:li></rdf:Alt></dc:title>");
        XmpMetadata xmp(blocks.head);
        // A field may show the default text alone or all languages joined. Setting either of them
        // again is no edit; taken as new text, "Sea, Meer" would end up as the default language.
        for (const char *shown : { "Sea", "Sea, Meer" }) {
            xmp.setValue("dc.title", shown);
            QCOMPARE(xmp.values("dc.title"), (QStringList{ "Sea", "Meer" }));
        }
    }

    void onlyTranslationSurvivesASidecarRewrite()
    {
        QTemporaryDir folder;
        // The default language stands second here, yet is expected first when the values are
        // listed.
        Blocks blocks("<dc:title><rdf:Alt><rdf:li xml:lang='de'>Grün</rdf:li>"
                      "<rdf:li xml:lang='x-default'>Green</rdf:li></rdf:Alt></dc:title>");
        QVERIFY(testing::writeFile(folder.filePath("a.xmp"), blocks.packet()));
        XmpMetadata xmp(folder.filePath("a.xmp"));
        // The code of the translation is listed as a value too, that of the default is not.
        QCOMPARE(xmp.allValues(), (QStringList{ "Green", "Grün", "de" }));
        QVERIFY(xmp.save(&blocks.head));
        QVERIFY(blocks.packet().contains("\"x-default\">Green<") && blocks.packet().contains("\"de\">Grün<"));
    }

    void structuresKeepTheirFields()
    {
        const QString contact = "Iptc4xmpCore.CreatorContactInfo";
        const QVariantMap fields
            = { { contact + "/Iptc4xmpCore.CiAdrCity", "Oslo" }, { contact + "/Iptc4xmpCore.CiAdrCtry", "Norway" } };
        Blocks blocks;
        XmpMetadata xmp(blocks.head);
        xmp.setValues(fields);
        // The structure already exists through its fields, so creating it again must not empty it.
        xmp.applyEdits({ { contact, XmpEdit::CreateStructure, {} } });
        QCOMPARE(xmp.propertyMap(), fields);
        // QVariantMap sorts its keys, and CiAdrCity comes before CiAdrCtry, so the first key is
        // the city.
        QCOMPARE(xmp.value(fields.firstKey().toUtf8()), "Oslo");

        // The prefix "none" is unknown, so the second edit fails. The first has been applied by
        // then, the third is not tried: "1" and an empty text make "1". After that the object
        // refuses to save, and no block is created.
        xmp.applyEdits({ { "xmp.A", XmpEdit::SetValue, "1" }, { "xmp.B/none:C", XmpEdit::SetValue, "2" },
            { "xmp.D", XmpEdit::SetValue, "3" } });
        QCOMPARE(xmp.value("xmp.A") + xmp.value("xmp.D"), "1");
        QVERIFY(!xmp.save(&blocks.head));
        QVERIFY(!blocks.head);
    }

    void ratings()
    {
        // Fractions are cut off and not rounded, negative numbers and words count as 0, and a
        // number above five is passed on as it is.
        const std::pair<QByteArray, int> cases[] = { { "3.7", 3 }, { "-1", 0 }, { "7", 7 }, { "many", 0 } };
        for (const auto &[text, stars] : cases)
            QCOMPARE(XmpMetadata(Blocks("<xmp:Rating>" + text + "</xmp:Rating>").head).rating(), stars);
    }

    void positions()
    {
        // Degrees, minutes and perhaps seconds are split by commas, and S or W makes the result
        // negative. A minus sign without a letter holds for the minutes too: -10,30 is -(10 + 30 /
        // 60) = -10.5 and not -9.5.
        const std::pair<QByteArray, double> cases[]
            = { { "48,51.4N", 48 + 51.4 / 60 }, { "33,52,10S", -(33 + 52 / 60.0 + 10 / 3600.0) }, { "-10,30", -10.5 } };
        for (const auto &[text, expected] : cases) {
            const Blocks blocks(
                "<exif:GPSLatitude>" + text + "</exif:GPSLatitude><exif:GPSLongitude>2,30W</exif:GPSLongitude>");
            double latitude = 0, longitude = 0;
            QVERIFY(XmpMetadata(blocks.head).gpsPosition(latitude, longitude));
            QCOMPARE(latitude, expected);
            QCOMPARE(longitude, -2.5);
        }
    }

    void keywordsOfOtherPrograms()
    {
        // The categories are an XML document of their own, kept as text in the property, so they
        // need a second round of parsing.
        const auto categories = [](const QByteArray &xml) {
            return "<acdsee:categories><![CDATA[<Categories>" + xml + "</Categories>]]></acdsee:categories>";
        };
        // Assigned='0' marks "Places" as a mere step on the way to "Tirol", which is why such
        // parents are not among the flat keywords below.
        const QByteArray tags = xmpArray("digiKam:TagsList", "Seq", { "Places/Tirol", "Places/Alps", "Sea" })
            + categories("<Category Assigned='0'>Places<Category Assigned='1'>Tirol</Category></Category>");
        // A slash in dc:subject alone is part of the keyword; only if LastKeywordXMP has the same
        // text is "a/b" a path. Where dc:subject exists, it decides: a path stays if its last part
        // is among the subjects, so "Sea" and "Alps" keep "Places|Alps" and drop "Places|Tirol".
        // An empty dc:subject drops them all, unlike a missing one. The last row nests 100000 open
        // categories, which must give no keywords and no crash.
        const struct {
            QByteArray properties;
            QStringList flat, paths;
        } cases[] = {
            { xmpArray("dc:subject", "Bag", { "a/b" }), { "a/b" }, {} },
            { xmpArray("dc:subject", "Bag", { "a/b" }) + xmpArray("ms:LastKeywordXMP", "Bag", { "a/b" }), { "a", "b" },
                { "a|b" } },
            // digiKam can be told to write nothing else.
            { xmpArray("digiKam:TagsList", "Seq", { "Places/Tirol", "Sea" }), { "Tirol", "Sea" }, { "Places|Tirol" } },
            // Programs that know the subjects alone have taken "Tirol" away, or all.
            { tags + xmpArray("dc:subject", "Bag", { "Sea", "Alps" }), { "Sea", "Alps" }, { "Places|Alps" } },
            { tags + "<dc:subject><rdf:Bag/></dc:subject>", {}, {} },
            { xmpArray("exifTool:LastKeywordXMP", "Bag", { "Places/Alps" }) + xmpArray("dc:subject", "Bag", { "Alps" }),
                { "Alps" }, { "Places|Alps" } },
            { categories("<Category Assigned='0'>People<Category Assigned='1'>Anna</Category></Category>"), { "Anna" },
                { "People|Anna" } },
            { categories(QByteArray("<Category>").repeated(100000)), {}, {} },
        };
        for (const auto &c : cases) {
            QStringList flat, paths;
            QVERIFY(XmpMetadata::readKeywords(Blocks(c.properties).head, flat, paths));
            QCOMPARE(flat, c.flat);
            QCOMPARE(paths, c.paths);
        }
    }

    void aMissingFileChangesNothing()
    {
        XmpMetadata xmp(Blocks("<xmp:Rating>4</xmp:Rating>").head);
        // A failed load must leave the properties from the constructor in place.
        xmp.loadFile("/missing.xmp");
        QCOMPARE(xmp.rating(), 4);
    }

    // The toolkit follows each level by calling itself, and compares each name with those beside it.
    void tooManyLevelsOrNames()
    {
        // One repetition adds two levels, a Bag and its item, so 100 levels are 50 of each.
        const auto nested = [](int levels) {
            const QByteArray item = "<rdf:Bag><rdf:li>", end = "</rdf:li></rdf:Bag>";
            return "<dc:source>" + item.repeated(levels / 2) + end.repeated(levels / 2) + "</dc:source>";
        };
        // The names are all different, so the packet isn't refused for a repeated attribute.
        // Comparing each with each would take about five billion steps.
        QByteArray attributes;
        for (int i = 0; i < 100000; ++i)
            attributes += " dc:a" + QByteArray::number(i) + "=''";
        QElapsedTimer timer;
        timer.start();
        // Both limits have to count real elements only. Tags in comments, CDATA or attribute
        // values neither add a level, as in the third row, nor take one away, as in the last two,
        // where 100000 closing tags come before just as many real levels. Many items in one array
        // are fine, since 50000 of them are valid, but 100000 properties side by side are not.
        const std::pair<QByteArray, bool> cases[] = {
            { "</rdf:Description><rdf:Description" + attributes + '>', false },
            { nested(100), true },
            { "<!-- '<a> --><dc:format><![CDATA[" + QByteArray("<b>").repeated(1000) + "]]></dc:format>", true },
            { "<dc:subject><rdf:Bag>" + QByteArray("<rdf:li>a</rdf:li>").repeated(50000) + "</rdf:Bag></dc:subject>",
                true },
            { QByteArray("<dc:format/>").repeated(100000), false },
            { nested(100000), false },
            { "<!-- " + QByteArray("</a>").repeated(100000) + " -->" + nested(100000), false },
            { "<dc:format xml:lang='" + QByteArray("></a>").repeated(100000) + "'/>" + nested(100000), false },
        };
        for (const auto &[properties, valid] : cases) {
            Blocks blocks(properties);
            QCOMPARE(XmpMetadata(blocks.head).isValid(), valid);
            // The same packet as UTF-16 must get the same answer, so that the limits can't be
            // passed by in another encoding.
            const QString text = QString::fromUtf8(blocks.packet());
            blocks.setPacket(QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2));
            QCOMPARE(XmpMetadata(blocks.head).isValid(), valid);
        }
        // One limit for all rows in both encodings, counted from before the first load.
        QVERIFY(timer.elapsed() < 15000);
    }

    // The toolkit would write such an address back bare.
    void marksInANamespace()
    {
        // Written bare, the quote would end the attribute and the ampersand would break the XML.
        // The whole address must therefore come out escaped just as it went in.
        const QByteArray address = "http://shop.example/?a=1&amp;b=&lt;&quot;/";
        Blocks blocks("<shop:order xmlns:shop='" + address + "'>4711</shop:order><dc:source>A</dc:source>");
        XmpMetadata xmp(blocks.head);
        xmp.setRating(3);
        QVERIFY(xmp.save(&blocks.head));
        QVERIFY2(blocks.packet().contains("xmlns:shop=\"" + address + '"'), blocks.packet());
        // Loads the saved packet once more, which shows that it is still well-formed and that the
        // property after the foreign one is intact.
        QCOMPARE(XmpMetadata(blocks.head).value("dc.source"), "A");
    }
};

TEST_CLASS(XmpMetadataTest)
#include "xmpmetadata_test.moc"
