// Chooses, orders and colours the lines under a thumbnail, and edits the custom ones. Nothing reaches
// the record before store().
#pragma once

#include <QWidget>

#include <memory>

class QListWidgetItem;
struct ThumbAppearance;

namespace Ui {
class ThumbnailLabelEditor;
}

class ThumbnailLabelEditor : public QWidget {
    Q_OBJECT

public:
    explicit ThumbnailLabelEditor(QWidget *parent = nullptr);
    ~ThumbnailLabelEditor() override;

    void load(const ThumbAppearance &appearance);
    void store(ThumbAppearance &appearance) const;

private:
    void addLabelLine(QListWidgetItem *available);
    void removeLabelLine(QListWidgetItem *line);
    void moveCurrentLine(int step);
    void colorCurrentLine(int role, const QColor &color);
    void showCurrentLine();
    void onCustomLabelChanged(const QString &text);

    std::unique_ptr<Ui::ThumbnailLabelEditor> ui;
    QStringList customLabels;
};
