/*
 * Keeps visited places in a list with a cursor, current, which previous and next move. New entries
 * cut off everything ahead of the cursor, as in a browser. A filter text is an entry of its own
 * that is edited while the user types.
 */
#include "views/folders/history.h"

#include "platform/trace.h"

constexpr int maxEntries = 49;

void HistoryEmpty::print() const
{
    platform::trace("  HISTORY empty \n");
}

void HistoryPathname::print() const
{
    platform::trace("  HISTORY pathname <%s> \n", qPrintable(pathname));
}

void HistorySearch::print() const
{
    platform::trace("  HISTORY search <%s> \n", qPrintable(filter));
}

HistoryItem *History::currentItem() const
{
    return entries.value(current).data();
}

void History::add(HistoryItem *item)
{
    // A shown search gives way to the new entry: from folder A, search, folder B with current 1,
    // adding C leaves A, C.
    if (current > 0 && qobject_cast<HistorySearch *>(currentItem()))
        --current;
    entries = entries.mid(0, current + 1);
    // Trimming before the append keeps the list at 49 entries at most, the oldest going first.
    while (entries.size() >= maxEntries)
        entries.removeFirst();
    current = entries.size();
    entries.append(QSharedPointer<HistoryItem>(item));
}

void History::addPathname(const QString &pathname)
{
    if (!entries.isEmpty() && entries.last()->isEmpty()) {
        entries.removeLast();
        // Pulls the cursor back into the list: with three entries and current 2, it becomes 1.
        current = qMax(0, qMin(current, entries.size() - 1));
    }
    const auto *shown = qobject_cast<HistoryPathname *>(currentItem());
    if (!shown || shown->pathname != pathname)
        add(new HistoryPathname(pathname));
}

void History::addEmpty()
{
    if (!entries.isEmpty() && entries.last()->isEmpty())
        current = entries.size() - 1;
    else
        add(new HistoryEmpty);
}

void History::setSearchFilter(const QString &text, int option)
{
    auto *search = qobject_cast<HistorySearch *>(currentItem());
    if (text.isEmpty()) {
        if (search && current > 0)
            --current;
    } else if (search) {
        search->filter = text;
        search->option = option;
    } else {
        add(new HistorySearch(text, option));
    }
}

bool History::canGoBack() const
{
    return current > 0;
}

bool History::canGoForward() const
{
    return current < entries.size() - 1;
}

QSharedPointer<HistoryItem> History::previous()
{
    return canGoBack() ? entries[--current] : nullptr;
}

QSharedPointer<HistoryItem> History::next()
{
    return canGoForward() ? entries[++current] : nullptr;
}

#include "moc_history.cpp"
