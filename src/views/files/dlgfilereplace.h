// Asks what is to happen when a file would land on one that exists. Serves one conflict.
#pragma once

#include <QDialog>

#include <atomic>
#include <memory>

class MyBitmapView;

namespace Ui {
class DlgFileReplace;
}

class DlgFileReplace : public QDialog {
    Q_OBJECT

public:
    enum Answer { CancelAll, Skip, SkipAll, Overwrite, OverwriteAll, Rename };

    explicit DlgFileReplace(QWidget *parent = nullptr);
    ~DlgFileReplace() override;

    // An Answer. With Rename the destination becomes the path that the user chose.
    int ask(const QString &source, QString &destination);

private:
    int askAboutFolder();
    void compareFiles();
    void proposeName();
    QString newName() const;
    void finish(Answer answer);
    void onDelete(const QString &path);
    void follow(MyBitmapView *leader, MyBitmapView *follower);
    static bool deleteFile(const QString &path, bool toRecycleBin, bool isFolder);

    std::unique_ptr<Ui::DlgFileReplace> ui;
    Answer answer = CancelAll;
    QString sourcePath;
    QString destinationPath;
    bool following = false;
    std::shared_ptr<std::atomic<bool>> closed = std::make_shared<std::atomic<bool>>(false);
};
