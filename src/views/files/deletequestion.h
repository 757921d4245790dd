// The question before files or folders are deleted. It says which, and whether they can be brought back. GUI thread.
#pragma once

#include <QCoreApplication>
#include <QStringList>

class ItemSelection;
class QWidget;

class DeleteQuestion {
    Q_DECLARE_TR_FUNCTIONS(DeleteQuestion)

public:
    DeleteQuestion(const ItemSelection &files, bool toTrash);

    bool isNeeded() const;
    // True at once for a user who wants no such questions. What is to be deleted may be gone afterwards.
    bool ask(QWidget *parent) const;

    bool withEdits = false; // that were never saved

private:
    QString sentence() const;

    QStringList chosen, companions;
    bool toTrash;
    bool tagged = false;  // and not selected: perhaps out of sight
    bool inAlbum = false; // where one may think that the photo only leaves the album
};
