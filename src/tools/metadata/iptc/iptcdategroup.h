// One of the two dates of the IPTC editor: a date with a time, a date of the file or of its EXIF data, or a text. The
// controls belong to the dialog. GUI thread.
#pragma once

#include <QObject>

class IptcFields;
class QComboBox;
class QDateEdit;
class QLabel;
class QLineEdit;
class QRadioButton;
class QTimeEdit;

class IptcDateGroup : public QObject {
    Q_OBJECT

public:
    struct Controls {
        QRadioButton *fixed;
        QDateEdit *date;
        QTimeEdit *time;
        QRadioButton *ofFile;
        QComboBox *source;
        QRadioButton *free;
        QLineEdit *text;
        QLabel *textHint;
    };

    IptcDateGroup(const Controls &controls, int dateDataset, int timeDataset, QObject *parent);

    void load(const IptcFields &fields);
    // What the user has not changed comes back as it was loaded.
    void store(IptcFields &target) const;
    // Tells the user about a typed text that is no date.
    bool checkDate(QWidget *parent) const;

signals:
    void changed();

private:
    void touch(bool newDate, bool newTime);
    void storeDate(IptcFields &target) const;

    const Controls controls;
    const int dateDataset, timeDataset;
    QString loadedDate, loadedTime;
    bool dateTouched = false, timeTouched = false;
    bool loading = false;
};
