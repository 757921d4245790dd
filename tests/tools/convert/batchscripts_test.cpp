/*
 * Checks that batch scripts come back from XML as they were written, that scripts in the older
 * text form turn into the same kind of steps, and that the stored output reaches a
 * ConvertSettings. Script text goes through loadScript() or readScriptDevice() together with one
 * registry, made once after the image library has started, which supplies the process for each
 * step name. Where whole lists of steps matter, textOf() flattens them to one line for comparing.
 * Script files share a single path in the temporary folder, so each new one takes the place of the
 * last.
 */
#include "tests/support/fulldisk.h"
#include "tests/support/imagelibrary.h"
#include "tests/support/testing.h"
#include "tools/actions/actionregistry.h"
#include "tools/convert/scripts/outputparams.h"

#include <QBuffer>
#include <QColor>
#include <QFile>

using namespace testing;

// "Mosaic value=8; Negative", with the parameters by name.
static QString textOf(const QList<ProcessEntry> &actions)
{
    QStringList steps;
    for (const ProcessEntry &action : actions) {
        // The map sorts parameters by name, so the expected texts don't depend on the order in
        // which a reader adds them.
        QMap<QString, QString> params;
        for (const ProcessParam &param : action.params.params)
            params.insert(param.name,
                param.value.type() == QVariant::StringList ? param.value.toStringList().join('|')
                                                           : param.value.toString());
        QString step = action.process->name();
        for (auto param = params.cbegin(); param != params.cend(); ++param)
            step += ' ' + param.key() + '=' + *param;
        steps.append(step);
    }
    return steps.join("; ");
}

class BatchScriptsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<ActionRegistry> registry;
    QTemporaryDir folder;

    // The name of the file matters: a script that doesn't carry a name is called after it, "old
    // script". If writing fails the path is empty, and the loading in the test fails with it.
    QString scriptFile(const QByteArray &content)
    {
        const QString path = folder.filePath("old script.lbs");
        return writeFile(path, content) ? path : QString();
    }

private slots:
    void initTestCase()
    {
        startImageLibrary();
        registry = std::make_unique<ActionRegistry>();
    }

    void writtenAndRead()
    {
        ProcessParams params, output, options, jpeg;
        params.add("value", 8);
        params.add("ratio", 0.1);
        params.add("color", QColor(255, 0, 0, 128));
        // Quotes, angle brackets, line break, tab and the accented letter must survive. The
        // vertical tab at the end is not allowed in XML 1.0, so the text is expected back without
        // it.
        params.add("text", QString("<a> \"b\"\n\tc & \u00e9\v"));
        params.add("active", false);
        output.add("folder", "/out");
        output.add("format", "JPEG");
        options.add("keepMeta", true);
        jpeg.add("quality", 70);

        QBuffer buffer;
        // A slash or a space can't be part of an element name, so these step names have to be
        // changed on writing; "Emboss more" becomes Emboss_more.
        QVERIFY(writeScript(&buffer, "a <b>",
            { { "Negative", params }, { "Black/White Points", {} }, { "Emboss more", {} } },
            { { { "jpeg", jpeg } }, output, options }));
        QVERIFY(buffer.data().startsWith("<?xml version=\"1.0\" encoding=\"UTF-8\"?><Lumora_script version=\"1.0\""));
        QVERIFY(buffer.data().contains("\n    <Emboss_more/>\n"));
        // Closing keeps the bytes and lets the reader open the buffer anew from its start.
        buffer.close();

        Script script;
        QVERIFY(readScriptDevice(&buffer, *registry, &script));
        QCOMPARE(script.name, QString("a <b>"));
        QCOMPARE(script.actions.first().process->name(), "Negative");
        const ProcessParams &read = script.actions.first().params;
        // Compared as text, since 0.1 has no exact binary form and a careless conversion would
        // show as a long row of digits.
        QCOMPARE(read.value("ratio").toString(), QString("0.1"));
        QCOMPARE(read.value("color").value<QColor>(), QColor(255, 0, 0, 128));
        QCOMPARE(read.value("text").toString(), QString("<a> \"b\"\n\tc & \u00e9"));
        QCOMPARE(read.value("active").toBool(), false);

        ConvertSettings settings;
        QVERIFY(applyScriptOutput(script.output, &settings));
        QCOMPARE(settings.folder, QString("/out"));
        // The script says "JPEG" and the lookup here "jpeg", so the case of a format name doesn't
        // count.
        QCOMPARE(settings.format, zovGetFormatIndexByName("jpeg"));
        QCOMPARE(settings.loadOptions.saveSettings.JPEGQuality, 70);
        // The script sets keepMeta alone; the options it leaves out must come out as false.
        QVERIFY(settings.keepMeta && !settings.keepICC && !settings.delOrg);
    }

    // Lists of texts are elements, since attributes can't hold them.
    void structuredStep()
    {
        ProcessParams params;
        params.add("dc.subject", QStringList{ "one", "two" });
        params.add("dc.title", "a\nb");
        params.add("dc.creator", QStringList{ "only" });
        QBuffer buffer;
        QVERIFY(writeScript(&buffer, QString(), { { "XMP", params } }, {}));
        QVERIFY(buffer.data().contains("<item>two</item>"));
        buffer.close();
        Script script;
        QVERIFY(readScriptDevice(&buffer, *registry, &script));
        // textOf() puts '|' between the entries of a list, so "one|two" shows that two separate
        // texts came back.
        QCOMPARE(textOf(script.actions), QString("XMP dc.creator=only dc.subject=one|two dc.title=a\nb"));
    }

    // The results would lack what they do.
    void unknownStepsAreNamed()
    {
        Script script;
        QVERIFY(loadScript(scriptFile("<Lumora_script version=\"1.0\"><Black_magic value=\"8\"/><Negative/><Output/>"
                                      "</Lumora_script>"),
            *registry, &script));
        QCOMPARE(textOf(script.actions), QString("Negative"));
        // The underscore turns back into a space for the name shown to the user. Output is neither
        // a step nor an unknown one.
        QCOMPARE(script.unknownSteps, QStringList("Black magic"));
        // The same Script is filled again, so the names from the first file must be gone from the
        // list.
        QVERIFY(loadScript(scriptFile("slice( )\nmagic( 3 )"), *registry, &script));
        QCOMPARE(script.unknownSteps, QStringList("magic"));
    }

    void unreadable_data()
    {
        QTest::addColumn<QByteArray>("content");

        const QByteArray root = "<Lumora_script version=\"1.0\" name=\"x\">";
        QTest::newRow("empty") << QByteArray();
        // A whole step comes before the break, yet nothing of it may be taken over.
        QTest::newRow("cut off") << root + "<Mosaic value=\"8\"/><Neg";
        QTest::newRow("another version") << QByteArray("<Lumora_script version=\"2.0\"><Mosaic/></Lumora_script>");
        QTest::newRow("another file") << QByteArray("<html><Mosaic/></html>");
        // A reader that called itself for each level could run out of stack at this depth.
        QTest::newRow("nested without end") << root + QByteArray("<a>").repeated(300000);
        // The length is given because the data contains zero bytes; without it the array would end
        // after the first eight.
        QTest::newRow("a picture") << QByteArray("\x89PNG\r\n\x1a\n\0\0\0\rIHDR", 16);
    }
    void unreadable()
    {
        QFETCH(QByteArray, content);
        Script script;
        script.name = "mine";
        QVERIFY(!loadScript(scriptFile(content), *registry, &script));
        QVERIFY(!loadScript(folder.filePath("missing.lbs"), *registry, &script));
        // Neither failed call may change the script the caller already has.
        QCOMPARE(script.name, QString("mine"));
    }

    void oldTextScripts_data()
    {
        QTest::addColumn<QByteArray>("line");
        QTest::addColumn<QString>("expected");

        const auto row = [](const char *line, const char *expected) {
            QTest::newRow(line) << QByteArray(line) << QString(expected);
        };
        row("mosaic( 12 )", "Mosaic value=12");
        row("negate( )", "Negative");
        row("noise( reduce )", "Reduce noise");
        row("gauss( 7 )", "Gaussian blur size=7");
        // An empty expectation means that the line gives no step, while the file as a whole still
        // loads.
        row("jpegtrans( 3 )", "");
        row("unknown( 3 )", "");
        row("colors( 2 216 )", "Change color depth dither=5 method=1 ncompo=216");
        // A number of colours that isn't offered goes down to one that is: 200 becomes 128, and 5
        // greys become 4 in the next row, whereas 216 above is kept.
        row("colors( 0 200 )", "Change color depth dither=0 method=1 ncompo=128");
        row("grey( 1 5 )", "Change color depth dither=1 method=2 ncompo=4");
        row("binary( floyd )", "Change color depth dither=5 method=0");
        // Any name but a known one falls back to dither 1, while floyd gives 5.
        row("binary( other )", "Change color depth dither=1 method=0");
        // The older form without parentheses is read too.
        row("noise gaussian 12.5", "Add noise type=0 value=12.5");
        row("edgedetect heavy", "Edge detect type=2");
        row("border3d( 10 255 0 0 )", "Border 3D color=#ff0000 size=10");
        row("resize( 1 lanczos 50% 50% 0 0 0 )",
            "Resize height=50 mode=0 orientation=0 ratio=1 resample=7 unit=1 width=50");
        // A number sign means pixels, unit 0, and a percent sign means unit 1 as in the row above.
        // The list is shorter here and has a parenthesis too many, but it still loads, with
        // orientation 1.
        row("resize( 1 cubic #640 #480 0 ) )",
            "Resize height=480 mode=0 orientation=1 ratio=1 resample=9 unit=0 width=640");
        // The three numbers after the position 4 are red, green and blue, so 1 2 3 gives #010203.
        row("canvas( 0 50% 60% 4 1 2 3 0 )",
            "Canvas resize alpha=255 color=#010203 height2=60 mode=0 orientation=0 position=4 ratio=0 relative=false unit=1 width2=50");
        // The quotes hold a file name with a space together as one argument.
        row("watermark( \"/a b.png\" )",
            "Watermark delta_x=0 delta_y=0 filename=/a b.png no_alpha=0 opacity=100 position=0");
        row("deinter( even dup )", "De-interlace eliminate=1 new_fields=2");
    }
    void oldTextScripts()
    {
        QFETCH(QByteArray, line);
        QFETCH(QString, expected);
        // A comment takes no other line with it, and the last line needs no end.
        Script script;
        // The slice step stands before the tested line, so "Slice" on its own shows that the file
        // was read and that line alone gave nothing. The mixed line ends belong to the test.
        QVERIFY(loadScript(scriptFile("; old\n#\r\nslice( )\r\n" + line), *registry, &script));
        QCOMPARE(script.name, QString("old script"));
        QCOMPARE(textOf(script.actions), expected.isEmpty() ? "Slice" : "Slice; " + expected);
    }

    void nameTemplates_data()
    {
        QTest::addColumn<QString>("stored");
        QTest::addColumn<QString>("used");
        // A backslash before a placeholder separates folders and becomes a slash. Before '#' or
        // another backslash it is an escape and stays, and at the very end it has nothing to
        // escape, so it is a separator again.
        QTest::newRow("folders") << "a\\{Filename}"
                                 << "a/{Filename}";
        QTest::newRow("escapes") << "a\\#\\\\b"
                                 << "a\\#\\\\b";
        QTest::newRow("last letter") << "a\\"
                                     << "a/";
    }
    void nameTemplates()
    {
        QFETCH(QString, stored);
        QTEST(portableNameTemplate(stored), "used");
    }

    void folderVariables()
    {
        qputenv("VISTORIA_TEST_FOLDER", "/x");
        // The variable at the start is replaced, while the last percent sign has no partner and
        // stays. A pair in the middle of a path, as in the next line, is left alone.
        QCOMPARE(expandFolderVariable("%VISTORIA_TEST_FOLDER%/y%"), QString("/x/y%"));
        QCOMPARE(expandFolderVariable("/a%b%c"), QString("/a%b%c"));
        QCOMPARE(expandFolderVariable("/100%"), QString("/100%"));
    }

    void unknownFormat()
    {
        ScriptOutput output;
        output.output.add("format", "NOSUCH");
        ConvertSettings settings;
        // The format must be refused, so that a run can't go on with one the script didn't ask
        // for.
        QVERIFY(!applyScriptOutput(output, &settings));
    }
};

TEST_CLASS(BatchScriptsTest)
#include "batchscripts_test.moc"
