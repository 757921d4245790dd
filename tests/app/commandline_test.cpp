/*
 * Checks how arguments become a request with its files, path, missing name and layout, and whether
 * that result stays the same after they were encoded in one working directory and decoded in
 * another. List files, the answers printed as text and the need for the setup wizard are checked
 * too. A temporary folder with small files becomes the working directory first, and the later
 * cases name their files relative to it, so a case that changes the directory has to change it
 * back.
 */
#include "app/commandline.h"
#include "app/startup.h"
#include "core/listfile.h"
#include "tests/support/testing.h"

class CommandLineTest : public QObject {
    Q_OBJECT

    QTemporaryDir folder;

    static QString summary(const CommandLine &line)
    {
        // Indexed by the request, so the words must stand in the order of its enum.
        const char *const requests[] = { "start", "paths", "browse", "list", "paste", "slides", "capture" };
        QStringList words = QStringList{ requests[line.request] } + line.files;
        if (!line.path.isEmpty())
            words << "at " + line.path;
        // An empty name counts as missing too: the argument "" gives "paths missing " with nothing
        // after the blank.
        if (line.missing)
            words << "missing " + *line.missing;
        // -1 stands for no layout. A value that is no number still counts as given: "-layout x"
        // ends as layout 0.
        if (line.layout != -1)
            words << QString("layout %1").arg(line.layout);
        // The tilde stands for the working directory at the time of this call, not at the time of
        // parsing.
        return words.join(' ').replace(QDir::currentPath(), "~");
    }

private slots:
    void initTestCase()
    {
        // Names that a parser could take for an option, a separator or an escape. "sub/2" is there
        // for the case that decodes its arguments inside "sub".
        for (const char *name : { "a.jpg", "-x.jpg", "b c.jpg", "x|y.jpg", "100%41.jpg", "show.sld", "sub/2" })
            QVERIFY(testing::writeFile(folder.filePath(name), "x"));
        QDir::setCurrent(folder.path());
    }

    void understandsArguments()
    {
        const QString url = "file://" + QDir::currentPath();
        // Each row has the arguments after the program name and the expected summary. A folder or
        // a missing name ends the list of files: "a.jpg sub b c.jpg" keeps a.jpg, goes to sub and
        // drops the last. In the address, %20 becomes a blank, but %41 has to stay, as a file of
        // that literal name exists.
        const std::pair<QStringList, const char *> cases[] = {
            { {}, "start" },
            { { "-en", "a.jpg" }, "paths ~/a.jpg" },
            { { "a.jpg", "-noDpiScaling", "b c.jpg" }, "paths ~/a.jpg ~/b c.jpg" },
            { { "-ini", "my.ini", "a.jpg" }, "paths ~/a.jpg" },
            { { "a.jpg", "-layout", "2" }, "paths ~/a.jpg layout 2" },
            { { "-layout", "x" }, "start layout 0" },
            { { "a.jpg", "sub", "b c.jpg" }, "paths ~/a.jpg at ~/sub" },
            { { "a.jpg", "gone.jpg", "b c.jpg" }, "paths ~/a.jpg missing gone.jpg" },
            { { "--", "-x.jpg", "a.jpg" }, "paths ~/-x.jpg ~/a.jpg" },
            { { "-layout", "2", "a.jpg", "--", "-capture=desktop,x" },
                "paths ~/a.jpg missing -capture=desktop,x layout 2" },
            { { "--" }, "start" },
            { { "" }, "paths missing " },
            { { url + "/b%20c.jpg", url + "/100%41.jpg" }, "paths ~/b c.jpg ~/100%41.jpg" },
            { { "show.sld" }, "slides at ~/show.sld" },
            { { "-slide", "gone.sld" }, "slides missing gone.sld" },
            { { "-browse", "a.jpg" }, "browse at ~/a.jpg" },
            { { "-browse", "a.jpg", "b c.jpg" }, "start" },
            { { "-filelist", "a.jpg" }, "list at ~/a.jpg" },
            { { "-filelist", "gone.txt" }, "browse" },
            { { "-clipaste" }, "paste" },
            { { "a.jpg", "-capture=window,shot,1.png" }, "capture at ~/shot,1.png" },
            { { "-capture=all" }, "start" },
        };
        for (const auto &[arguments, expected] : cases)
            QCOMPARE(summary(CommandLine::parse(QStringList{ "vistoria" } + arguments)), QString(expected));
    }

    void argumentsMeanTheSameInAnotherFolder()
    {
        const QByteArray message
            = encodeArguments({ "vistoria", "-layout", "2", "a.jpg", "x|y.jpg", "--", "-x.jpg", "2" });
        // Here a file "2" exists, so a relative name would now be found. The expected result still
        // calls ~/2 missing, while the 2 after -layout stays a number.
        QDir::setCurrent("sub");
        const CommandLine line = CommandLine::parse(decodeArguments(message));
        // Back before the comparison, as a failing one returns at once and summary() needs the
        // first folder.
        QDir::setCurrent("..");
        QCOMPARE(summary(line), QString("paths ~/a.jpg ~/x|y.jpg ~/-x.jpg missing ~/2 layout 2"));
        QCOMPARE(decodeArguments(encodeArguments({ "vistoria", "", "-en" })), QStringList({ "vistoria", "", "-en" }));
    }

    void readsListFiles()
    {
        // A byte order mark, quotes, remarks after a bar, both kinds of line end, outer blanks, an
        // empty line and a quote left open.
        testing::writeFile("list.txt", "\xEF\xBB\xBF\"/a b.jpg\"|remark\r\n  /caf\xC3\xA9.jpg | 3\n\n\"/open.jpg\n");
        QCOMPARE(readListedPaths("list.txt"), QStringList({ "/a b.jpg", "/café.jpg", "/open.jpg" }));

        // From the list's folder, or else from that of the command, which another instance carries out.
        testing::writeFile("lists/beside.jpg", "x");
        // Only beside.jpg exists next to the list. The other name is found nowhere and so falls
        // back to the folder of the command.
        testing::writeFile("lists/both.txt", "beside.jpg\n./here.jpg\n");
        const QString here = QDir::currentPath();
        const QByteArray message = encodeArguments({ "vistoria", "-filelist", "lists/both.txt" });
        QDir::setCurrent("lists");
        const CommandLine line = CommandLine::parse(decodeArguments(message));
        QDir::setCurrent(here);
        QCOMPARE(line.request, CommandLine::FileList);
        QCOMPARE(readListedPaths(line.path, line.listFolder),
            QStringList({ here + "/lists/beside.jpg", here + "/here.jpg" }));
    }

    void answersQuestionsWithoutAWindow()
    {
        const std::pair<QStringList, const char *> cases[] = {
            { { "--version" }, "Vistoria " },
            { { "a.jpg", "--help" }, "-browse <image_filename>" },
            { { "--", "--help" }, nullptr },
            { { "a.jpg" }, nullptr },
        };
        for (const auto &[arguments, expected] : cases) {
            const QString answer = answerTo(QStringList{ "vistoria" } + arguments);
            QCOMPARE(answer.isEmpty(), !expected);
            // A null expectation becomes an empty string, which every answer contains, so the line
            // above decides those rows.
            QVERIFY2(answer.contains(expected), qPrintable(answer));
            QVERIFY2(!answer.contains('&') && !answer.contains("<td>"), qPrintable(answer));
        }
    }

    void wizardComesOnlyWithoutSettings()
    {
        QVERIFY(isSetupWizardNeeded({ "vistoria" }));
        QVERIFY(isSetupWizardNeeded({ "vistoria", "-ini", "gone.ini" }));
        QVERIFY(!isSetupWizardNeeded({ "vistoria", "-ini", "a.jpg" }));
        // The order counts: the first two checks need settings that do not exist yet. The
        // temporary object writes them when it is destroyed.
        QSettings("Lumora", "Vistoria").setValue("Start/language", "en");
        QVERIFY(!isSetupWizardNeeded({ "vistoria" }));
    }
};

TEST_CLASS(CommandLineTest)
#include "commandline_test.moc"
