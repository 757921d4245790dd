// The dialog for contact sheets: files, page, captions and output, with a preview of each page. Serves one command.
#pragma once

#include "image/picturesource.h"
#include "image/savesettings.h"

#include <QDialog>

#include <memory>

class QLineEdit;
struct ContactSheetParams;

namespace Ui {
class DlgContactSheet;
}

class DlgContactSheet : public QDialog {
    Q_OBJECT

public:
    explicit DlgContactSheet(QWidget *parent);
    ~DlgContactSheet() override;

    // See runContactSheetDialog().
    bool run(const PictureSources &pictures);

signals:
    void openBrowserRequested(const QString &folder);

private:
    enum Unit { Pixels, Inches, Centimetres, Millimetres };

    void connectControls();
    ContactSheetParams params() const;
    QSizeF sizeInInches(int unit) const;
    QByteArray format() const;
    void createSheets();
    void showPage(int page);

    void onUnitChanged(int index);
    void openMenu(const QPoint &pos, QLineEdit *edit);
    void onPreset();
    void showPaper();
    void onBackImage();
    void onTabChanged(int index);
    void onSettings();
    void onCreate();

    std::unique_ptr<Ui::DlgContactSheet> ui;
    SaveSettings saveSettings;
    QString startFolder;
    int previousUnit = Pixels;
    QSizeF paper; // in inches
    QSize paperPixels;
    int pageCount = 0;
    int currentPage = 0;
};

// Without pictures the user fills the dialog's own list. True when sheets were made.
bool runContactSheetDialog(DlgContactSheet *dialog, const PictureSources &pictures);
