// The categories whose label matches a typed text, as "Dog [Animals|Pets]". It keeps ids, not nodes, since the
// tree may be rebuilt while the pop-up is open. GUI thread.
#pragma once

#include <QStringListModel>
#include <QVector>

struct CategoryNode;

class CategoryCompleterModel : public QStringListModel {
    Q_OBJECT

public:
    static constexpr int TagIdRole = Qt::UserRole + 1; // empty for the row that offers a new category
    enum MatchMode { BeginsWith = 0, Contains = 1, RegularExpression = 2 };

    using QStringListModel::QStringListModel;

    // An excluded category hides all below it too.
    void setCategories(const QString &text, bool allowCreate, const QList<int> &excludedTagIds = {});
    // The indexes of these two may be those of the completer's own list.
    static CategoryNode *nodeAt(const QModelIndex &index);
    static QString labelAt(const QModelIndex &index);

    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;

    int matchMode = Contains;

private:
    QVector<int> tagIds; // by row; -1 for none
};
