// Asks what is to happen when a file would land on one that exists. Serves one conflict.
#pragma once

#include "items/operations/replaceanswer.h"
#include "platform/folderlisting.h"

#include <QDialog>

#include <atomic>
#include <memory>

namespace Ui {
class DlgFileReplace;
}

class DlgFileReplace : public QDialog, public ReplaceAnswer {
    Q_OBJECT

public:
    explicit DlgFileReplace(QWidget *parent = nullptr);
    ~DlgFileReplace() override;

    // With Rename the destination becomes the path that the user chose.
    static Answer askOnce(const QString &source, QString &destination);
    Answer ask(const QString &source, QString &destination);

private:
    struct Files {
        platform::FileFacts source, destination;
        bool areOne;
        QString freeName; // beside the destination
    };

    Answer askAboutFolder(const QString &destination, bool canMerge);
    void compare(const Files &files);
    void proposeName(QString freeName);
    QString newName() const;
    void finish(Answer answer);
    void onDelete(const QString &path);
    static bool deleteFile(const QString &path, bool toRecycleBin, bool isFolder);

    std::unique_ptr<Ui::DlgFileReplace> ui;
    Answer answer = CancelAll;
    QString sourcePath;
    QString destinationPath;
    std::shared_ptr<std::atomic<bool>> closed = std::make_shared<std::atomic<bool>>(false);
};
