// All XMP fields of a photo, in tabs. It reads and writes no photo: its host, the XMP editor or the batch
// converter, gives it a map of values by XMP key and takes one. GUI thread.
//
// Construct, setCompactMode() for the batch converter, buildFields(), then setValues() and values().
#pragma once

#include "tools/metadata/fields/fieldmenu.h"

#include <QMap>
#include <QSet>
#include <QWidget>

#include <functional>
#include <memory>

class QSettings;
class XmpEditBase;

namespace Ui {
class EditXMPWidget;
}

class EditXMPWidget : public QWidget {
    Q_OBJECT

public:
    // Write modes, in the order of the list.
    enum Mode { XmpOnly = 0, XmpAndIptc = 1 };

    explicit EditXMPWidget(QWidget *parent = nullptr);
    ~EditXMPWidget() override;

    // usePlaceholders: whether texts of other fields and of the file go in as placeholders, which each file
    // expands when it is written. Else expandPlaceholder(key, placeholder) answers the text for the one file.
    void buildFields(std::function<bool()> usePlaceholders,
        std::function<QString(const QString &key, const QString &placeholder)> expandPlaceholder);
    void setCompactMode();
    void setMultipleSelectionEnabled(bool enabled);

    // Texts and lists of texts by XMP key; the keywords are under "HierarchicalKeyword".
    QVariantMap values() const;
    // With "Keep original value if new value is empty" no empty entry is in it.
    QVariantMap valuesForAll() const;
    void setValues(const QVariantMap &map);
    // Tells the user which required fields are empty.
    bool checkRequired();

    Mode mode() const;
    bool addsKeywords() const;
    bool replacesOnlyEmpty() const;

    // Under "XMP/..." of the program's settings.
    void readSettings(const QSettings &settings);
    void saveSettings(QSettings &settings) const;
    // Into "Xmp.ini".
    void saveFieldHistory() const;

public slots:
    void loadTemplate();

signals:
    // True when the user has changed something.
    void hasChanged(bool v);

private:
    void addField(XmpEditBase *editor, const QString &key, const QString &label, QSettings &settings);
    void connectOtherFields();
    void touch(const char *key);
    void onMenuRequested(const QString &id, const QPoint &pt);
    void insertText(const QString &key, const QString &text);
    QString textForPlaceholder(const QString &key, const QString &placeholder) const;
    void copyField(const QString &target, const QString &source);
    void showDateMenu();
    QVariantMap otherValues() const;

    const std::unique_ptr<Ui::EditXMPWidget> ui;
    std::function<bool()> usePlaceholders;
    std::function<QString(const QString &, const QString &)> expandPlaceholder;
    IptcLibrary keywordLibrary;
    QMap<QString, XmpEditBase *> editors;
    QVariantMap lastValues;
    QSet<QString> touched; // of the fields that are no XmpEditBase
    bool compact = false;
};
