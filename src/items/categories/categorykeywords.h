// Categories that stand as keywords in the user's files. Where one gets another name or place, the files follow: the
// old keyword would bring the former category back when they are read again. GUI thread.
#pragma once

#include "catalog/catalogrows.h"

#include <QHash>
#include <QStringList>

class QObject;
class QWidget;

struct KeywordChange {
    CatalogFileEntry file;
    QStringList removed, added;
    // For a category that only gets another name: its former and its new one. Faces may have the name, too.
    QStringList renamed = {};
};

// What a program that has gone did not come to any more. The answer comes late, while the context lives.
void finishKeywordsInFiles(QObject *context);

// Where the user keeps categories out of his files, he is asked about those that have the keyword.
void replaceInFiles(QWidget *parentWidget, const QList<KeywordChange> &changes);

// What files call these categories and all below them, by tag id. To be noted before a change,
QHash<int, QString> keywordsBelow(const QList<int> &tagIds);
// and handed over after it.
void followInFiles(QWidget *parentWidget, const QHash<int, QString> &former);
void followInFilesLater(const QHash<int, QString> &former); // for whoever is called by a view
// Before they are deleted. The files keep the keywords unless the user says Yes.
void askAndRemoveFromFiles(QWidget *parentWidget, const QString &title, const QHash<int, QString> &deleted);
