// Chooses a metadata template by its name, or names a new one. IPTC templates end in ".iptc", XMP templates in
// ".xmp" or ".lxmp".
#pragma once

#include <QDialog>

#include <memory>

namespace Ui {
class DlgIptcTemplate;
}

class DlgIptcTemplate : public QDialog {
    Q_OBJECT

public:
    // Empty after Cancel. Loading from a folder without templates shows a file dialog, which leaves `merge` alone.
    static QString getTemplate(QWidget *parent, const QString &folder, bool saving, bool *merge, bool xmp);

    ~DlgIptcTemplate() override;

private:
    DlgIptcTemplate(QWidget *parent, const QString &folder, bool saving, bool xmp);
    void onBrowse();
    void onNameChanged(const QString &name);
    QString resultPath() const;

    const std::unique_ptr<Ui::DlgIptcTemplate> ui;
    const QString folder;
    const bool saving;
    const bool xmp;
    QString chosenPath;
};

// For a button of the tool bar: the template's name without extension, and its path. Both empty after Cancel.
std::pair<QString, QString> chooseMetadataTemplate(QWidget *parent, bool xmp);
QStringList listTemplateFiles(const QString &folder, bool xmp);
