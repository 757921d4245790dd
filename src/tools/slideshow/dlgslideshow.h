// Puts a slideshow together and starts it, as often as the user likes. Modeless; deletes itself when it is closed.
#pragma once

#include "tools/slideshow/slideshowoptions.h"

#include <QDialog>

#include <memory>

class FormBinder;

namespace Ui {
class DlgSlideshow;
}

class DlgSlideshow : public QDialog {
    Q_OBJECT

public:
    explicit DlgSlideshow(QWidget *parent);
    ~DlgSlideshow() override;

    // Returns at once.
    void execForFiles(const QStringList &files);
    SlideshowOptions currentOptions() const;

    // Plays the pictures in the folder and below it, without asking, as the user has set it last.
    static void execForFolder(QWidget *parent, const QString &folder);

private slots:
    void onOpen();
    void onSave();
    void onTransition();
    void onChooseAudio();
    void onStart();
    void onClose();

private:
    void connectControls();
    void restoreSettings();
    void bind(const FormBinder &form, SlideshowOptions &options) const;
    void showOptions(SlideshowOptions options);

    std::unique_ptr<Ui::DlgSlideshow> ui;
    QList<int> effects;
    int effectDuration = 0;
    QString exchangeFolder; // where slideshow files are imported and exported
    QString audioFile;
};
