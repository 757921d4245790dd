// Lets the user choose folders, files and what counts as alike, runs the search and shows its groups. GUI thread.
#pragma once

#include "tools/search/similar/similarprocess.h"
#include "widgets/diskanswer.h"

#include <QDialog>
#include <QFutureWatcher>

class CursorScope;

namespace Ui {
class DlgSimilar;
}

class DlgSimilar : public QDialog {
    Q_OBJECT

public:
    explicit DlgSimilar(QWidget *parent);
    ~DlgSimilar() override;

    // True when groups were found; the user has seen them then.
    bool execFor(const QString &folder);

private:
    void addRow(const QString &path, bool isFolder);
    SimilarMethod method() const;
    void setIdle();
    void stopAll();

    void onAddFiles();
    void onAddFolder();
    void onRemove();

    void onSearch();
    void onCollected();
    void onSigned();
    void onCompared();
    void onCancel();

    std::unique_ptr<Ui::DlgSimilar> ui;
    QString lastFolder;
    std::unique_ptr<SimilarProcess1, LeaveBehind> collection;
    std::unique_ptr<QObject> collecting; // hears of it
    std::unique_ptr<SimilarProcess2> comparison;
    QFutureWatcher<void> signing;
    std::shared_ptr<std::atomic<bool>> stopSigning;
    std::unique_ptr<CursorScope> waitCursor;
};
