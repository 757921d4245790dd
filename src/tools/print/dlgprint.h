// Prints pictures, one or several to a page, as its preview shows them. Serves one command.
#pragma once

#include "tools/print/printlayout.h"
#include "tools/print/printpicture.h"
#include "widgets/diskanswer.h"

#include <QDialog>
#include <QTimer>

#include <atomic>
#include <memory>

class FormBinder;
class Printer;
class QDoubleSpinBox;
class SettingsFields;

namespace Ui {
class DlgPrint;
}

class DlgPrint : public QDialog {
    Q_OBJECT

public:
    // What the viewer shows, or a part of it. The further pages can be chosen.
    static void execForPicture(QWidget *parent, const PictureSource &picture);
    static void execForFiles(QWidget *parent, const QStringList &paths);

    ~DlgPrint() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct PagePictures {
        int first = -1; // the number of its first picture
        QVector<PrintPicture> pictures;
        QVector<QImage> previews;
    };

    // shownPage, from 0: the one to begin with, or -1 for all of them.
    DlgPrint(QWidget *parent, const PictureSources &pages, int shownPage);
    static void run(QWidget *parent, const PictureSources &files, int shownPage);

    void connectControls();
    void listFields(SettingsFields &fields);
    void bind(FormBinder form);
    void bindLength(FormBinder form, QDoubleSpinBox *spin, double &points) const;
    void readPrinter();
    void choosePages();
    void showPage(int page);
    void loadPage();
    void showLayout();
    bool acceptsReduced();

    void onOptionsChanged();
    void onSizeChanged(int index);
    void onPageLoaded(const PagePictures &loaded);
    void onPrinter();
    void onPaper();
    void onPrint();

    std::unique_ptr<Ui::DlgPrint> ui;
    const std::shared_ptr<Printer> printer; // a job may outlast the dialog
    const PictureSources allPages;          // of all files
    PictureSources sources;                 // those to print
    const bool hasLayout;                   // several of them may share a sheet
    PrintOptions options;
    double unit = 1; // points in the user's unit of length
    int currentPage = 0;
    PagePictures shown;
    QTimer reload;
    std::shared_ptr<std::atomic<bool>> stopLoading;
    std::unique_ptr<QThreadPool, LeaveBehind> loader{ newDiskPool(1) };
};
