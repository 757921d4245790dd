// Asks for the folder that files are to be copied or moved to.
#pragma once

#include <QDialog>

#include <memory>

class MyFolderView;

namespace Ui {
class DlgFileClass;
}

class DlgFile : public QDialog {
    Q_OBJECT

public:
    // Ends with "/"; empty when cancelled. What the user types is relative to the base folder.
    static QString getFolder(QWidget *parent, bool copyMode, const QString &baseFolder = QString());

private:
    explicit DlgFile(QWidget *parent);
    ~DlgFile() override;

    void init(bool copyMode);
    void initTree();
    void initPathField();
    QString takeChosenFolder(const QString &baseFolder);
    void saveSettings();
    void onExpand();
    void onFavorite(const QString &path);
    void onEditTextChanged();
    void onIndexChanged(int index);
    void onCreateFolder();
    void onTreeDataChanged(const QModelIndex &first, const QModelIndex &last, const QVector<int> &roles);

    std::unique_ptr<Ui::DlgFileClass> ui;
    MyFolderView *tree = nullptr;
    bool namingNewFolder = false;
};
