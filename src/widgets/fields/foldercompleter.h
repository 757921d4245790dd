// Completes a typed path by what lies in its folder. The disk is asked aside: a dead server gives no list, and holds
// nobody up. GUI thread.
#pragma once

#include <QCompleter>

class QLineEdit;
class QStringListModel;

class FolderCompleter : public QCompleter {
    Q_OBJECT

public:
    enum Offer { FoldersOnly, FilesToo };

    // Give it to the field, or to its combo box.
    FolderCompleter(QLineEdit *field, Offer offer);

private:
    void follow(const QString &text);

    QLineEdit *field;
    const Offer offer;
    QStringListModel *paths;
    QString folder; // that they lie in, with its last "/"
};
