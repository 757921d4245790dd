// The back-and-forward list of one file view, which owns it: folders, pseudo-folders and quick-filter texts.
#pragma once

#include <QList>
#include <QObject>
#include <QSharedPointer>

class HistoryItem : public QObject {
    Q_OBJECT

public:
    virtual bool isEmpty() const { return false; }
    virtual void print() const = 0;
};

// The visit of a pseudo-folder, to which there is no way back.
class HistoryEmpty : public HistoryItem {
    Q_OBJECT

public:
    bool isEmpty() const override { return true; }
    void print() const override;
};

class HistoryPathname : public HistoryItem {
    Q_OBJECT

public:
    explicit HistoryPathname(const QString &path)
        : pathname(path)
    {
    }
    void print() const override;

    QString pathname;
};

class HistorySearch : public HistoryItem {
    Q_OBJECT

public:
    HistorySearch(const QString &text, int searchOption)
        : filter(text)
        , option(searchOption)
    {
    }
    void print() const override;

    QString filter;
    int option;
};

class History {
public:
    void addPathname(const QString &pathname);
    void addEmpty();
    // An empty text steps back from the search entry that is shown.
    void setSearchFilter(const QString &text, int option);

    bool canGoBack() const;
    bool canGoForward() const;
    // Null at either end.
    QSharedPointer<HistoryItem> previous();
    QSharedPointer<HistoryItem> next();

private:
    void add(HistoryItem *item);
    HistoryItem *currentItem() const;

    QList<QSharedPointer<HistoryItem>> entries;
    int current = 0;
};
