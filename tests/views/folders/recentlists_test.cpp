/*
 * Tests the lists that remember folders, files and search texts. Short runs of entries go into a
 * history, a menu, a folder model or a search box, and the order that comes back is compared, with
 * repeats, limits and two instances storing the same list as the edge cases.
 */
#include "tests/support/testing.h"
#include "views/folders/history.h"
#include "views/folders/recentfilesmenu.h"
#include "views/folders/recentfolder.h"
#include "views/folders/toolbarsearch.h"

// Whatever is neither a folder nor empty must be a HistorySearch, because the last cast is used
// without a null check.
static QString nameOf(const QSharedPointer<HistoryItem> &item)
{
    if (const auto folder = item.objectCast<HistoryPathname>())
        return folder->pathname;
    return item->isEmpty() ? ":" : item.objectCast<HistorySearch>()->filter;
}

class RecentListsTest : public QObject {
    Q_OBJECT

private slots:
    // Capitals are folders, small letters filter texts, "_" an empty filter, ":" a pseudo-folder, "<" is Back.
    void wayBack()
    {
        // Expected is what repeated steps back give, nearest first. In "AB<C" the step back to A
        // followed by C drops B, so only A is left. "A:B" skips the bare pseudo-folder, while in
        // "A:xB" the filter keeps it on the way. Sixty visits leave 48 steps.
        const std::pair<QString, QString> cases[] = { { "A", "" }, { "AA", "" }, { "A:B", "A" }, { "A:<A", "" },
            { ":A", "" }, { "A:xB", ":A" }, { "AB<C", "A" }, { "AxyB", "A" }, { "ABx_C", "BA" },
            { QString("AB").repeated(30), QString("AB").repeated(24) } };
        for (const auto &[steps, expected] : cases) {
            History history;
            for (QChar step : steps) {
                if (step.isUpper())
                    history.addPathname(step);
                else if (step == ':')
                    history.addEmpty();
                else if (step == '<')
                    history.previous();
                else
                    history.setSearchFilter(QString(step).remove('_'), 0);
            }
            // Holds for "A:<A" too: going to the folder that is already current still cuts off the
            // way forward.
            QVERIFY(!history.canGoForward());
            QString way;
            while (history.canGoBack())
                way += nameOf(history.previous());
            QCOMPARE(way, expected);
        }
    }

    void recentFiles()
    {
        RecentFilesMenu recent;
        QMenu menu;
        recent.install(&menu);
        const QString existing = QCoreApplication::applicationFilePath();
        for (const QString &path : QStringList{ existing, "//server/a.jpg", "/missing.jpg" })
            recent.add(path);
        emit menu.aboutToShow();
        QVERIFY(!menu.actions()[0]->isEnabled());
        QSignalSpy opened(&recent, &RecentFilesMenu::open);
        menu.actions()[1]->trigger();
        QCOMPARE(opened.count(), 1);
        // The existing file was added first but ends up in front after the click, and the network
        // path is not in the list at all.
        QCOMPARE(recent.files, (QStringList{ existing, "/missing.jpg" }));
    }

    void recentFolders()
    {
        RecentFolder recent;
        for (int number = 0; number < 20; ++number)
            recent.visit(QString("/f%1/").arg(number));
        // Newest first, row 3 of f19, f18, f17, f16 is /f16/. The persistent index has to follow
        // it to row 0 and then to row 1, when /F16/ arrives as an entry of its own; a model reset
        // would invalidate the index.
        const QPersistentModelIndex entry = recent.model->index(3);
        recent.visit("/f16/");
        recent.visit("/F16/");
        QCOMPARE(entry.row(), 1);
        QCOMPARE(recent.model->rowCount(), 15);
    }

    // Each letter is an entry. Those that another instance has stored meanwhile stay.
    void listsOfTwoInstancesAreMerged()
    {
        // An entry new in own goes before one new in stored, and own decides the order of the
        // rest. With the limit of 4, "abcd" and "xbcd" lose d. An emptied own list stays empty,
        // even if x was stored meanwhile.
        const struct {
            const char *own, *loaded, *stored, *wanted;
        } cases[] = {
            { "abc", "bc", "bc", "abc" },
            { "bc", "bc", "xbc", "xbc" },
            { "abc", "bc", "xbc", "axbc" },
            { "cb", "bc", "xbc", "xcb" },
            { "abcd", "bcd", "xbcd", "axbc" },
            { "", "bc", "xbc", "" },
        };
        const auto list = [](const char *letters) { return QString(letters).split(QString(), Qt::SkipEmptyParts); };
        for (const auto &c : cases)
            QCOMPARE(mergedRecentList(list(c.own), list(c.loaded), list(c.stored), 4), list(c.wanted));
    }

    void searchesAreRemembered()
    {
        {
            // The block destroys this box before another one reads the list, so the searches must
            // outlive it. The second 10 moves to the front instead of appearing twice.
            ToolbarSearch box;
            for (int number : { 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 10 }) {
                box.setText(QString::number(number));
                QTest::keyClick(&box, Qt::Key_Return);
            }
        }
        QCOMPARE(ToolbarSearch().recentSearches().join(' '), "10 12 11 9 8 7 6 5 4");
    }
};

TEST_CLASS(RecentListsTest)
#include "recentlists_test.moc"
