// Remembers a dialog's geometry and the values of its widgets in a settings group of its own.
// GUI thread; a local object of the function that runs the dialog, or a member of the dialog:
//
//     SettingsHelper helper("Resize");
//     helper.addPair({ ui->cbKeepRatio, "keepRatio", true });
//     restoreDialogState(helper, this);
//     ...
//     saveDialogState(helper);
#pragma once

#include <QColor>
#include <QSettings>
#include <QVector>

#include <memory>

class QComboBox;
class QWidget;

// The widget's class decides what is stored.
struct SettingsPair {
    SettingsPair() = default;
    SettingsPair(QObject *widget, const char *key, const QVariant &defaultValue = QVariant())
        : widget(widget)
        , key(key)
        , defaultValue(defaultValue)
    {
    }
    // Two radio buttons: the widget stands for false, the partner for true.
    SettingsPair(QObject *widget, QObject *partner, const char *key, const QVariant &defaultValue = QVariant())
        : widget(widget)
        , partner(partner)
        , key(key)
        , defaultValue(defaultValue)
    {
    }

    QObject *widget = nullptr;
    QObject *partner = nullptr;
    const char *key = nullptr;
    QVariant defaultValue;
    bool isFitted = false;
};

class SettingsHelper {
public:
    explicit SettingsHelper(const QString &group);

    // Positioned in the group. It is the helper's own object, so dialogs may nest.
    QSettings &settings() const { return *store; }
    void addPair(const SettingsPair &pair) { pairs.append(pair); }
    // With a default that suits the picture at hand. It is stored only once the user has chosen another.
    void addFittedPair(SettingsPair pair)
    {
        pair.isFitted = true;
        pairs.append(pair);
    }
    void restoreComboItems(QWidget *edit, const QString &key, const QStringList &defaults = {});
    // Stores a typed text that is no item, then at most that many items; -1 stores all.
    void setComboHistory(const QComboBox *combo, const QString &key, int maximum = -1);
    QColor readColor(const QString &key, const QColor &fallback) const;

    QVector<SettingsPair> pairs;
    QWidget *window = nullptr;

private:
    std::unique_ptr<QSettings> store;
};

// What saveGeometry() gave, but for the place: the program's window may have gone to another screen, and would
// seem to hang behind a question that is asked there.
void restoreDialogSize(QWidget *dialog, const QByteArray &geometry);
// Without a window no geometry is restored or saved.
void restoreDialogState(SettingsHelper &helper, QWidget *window);
void saveDialogState(SettingsHelper &helper);
