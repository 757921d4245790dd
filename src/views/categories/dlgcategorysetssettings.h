// The editor of the stored category sets, one tab for each. Nothing reaches the catalog before OK. GUI thread.
#pragma once

#include <QDialog>

#include <memory>

class TabSetsWidget;

namespace Ui {
class DlgCategorySetsSettings;
}

class DlgCategorySetsSettings : public QDialog {
    Q_OBJECT

public:
    // True when changes were stored.
    static bool run(QWidget *parent);

private slots:
    void updateButtons();
    void onAdd();
    void onRename();
    void onDelete();
    void onCategoryClicked(const QModelIndex &index);
    void onDeleteCat();
    void onCopyCat();
    void onEditCat();

private:
    explicit DlgCategorySetsSettings(QWidget *parent);
    ~DlgCategorySetsSettings() override;

    TabSetsWidget *addPage(int setId, const QString &name);
    TabSetsWidget *page(int index) const;
    TabSetsWidget *currentPage() const;
    void setName(TabSetsWidget *set, const QString &name);
    QString askName(const QString &proposal);
    void store() const;

    const std::unique_ptr<Ui::DlgCategorySetsSettings> ui;
    QList<int> deletedSetIds;
    bool modified = false;
};
