// Lets the user choose the transitions of a slideshow and their speed, and plays the one that is marked. Serves one
// command.
#pragma once

#include <QDialog>
#include <QGraphicsScene>
#include <QPixmap>
#include <QTimer>

#include <memory>

class PixmapItem;
class QListWidgetItem;

namespace Ui {
class DlgTransitionEffects;
}

class DlgTransitionEffects : public QDialog {
    Q_OBJECT

public:
    explicit DlgTransitionEffects(QWidget *parent);
    ~DlgTransitionEffects() override;

    // Changes both when the user agrees.
    void execForEffects(QList<int> &effects, int &durationMs);

protected:
    void resizeEvent(QResizeEvent *event) override;

private slots:
    void onTimeout();
    void onAnimationFinished();
    void onItemChanged(QListWidgetItem *current, QListWidgetItem *previous);
    void onAll();
    void onNone();

private:
    int duration() const;
    void fillList(const QList<int> &effects);
    void checkAll(Qt::CheckState state);

    std::unique_ptr<Ui::DlgTransitionEffects> ui;
    QGraphicsScene scene;
    PixmapItem *preview;
    const QPixmap samples[2];
    QTimer timer;
    int previewEffect;
    int previewCounter = 0;
};
