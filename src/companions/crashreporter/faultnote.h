// Tells the user that the program has crashed, and sends the report if he likes. The dump goes with the window.
#pragma once

#include <QDialog>
#include <QUrl>

#include <memory>

namespace Ui {
class Dialog;
}

// What the crashed program says of itself and its crash.
struct CrashDetails {
    QString product, version, system, language;
    QString dumpFolder, dumpId; // the dump's name without ".dmp"
    QString comments;
    bool uploadAllowed = false;
    // Settings of the program; without a server nothing is sent.
    QUrl server;
    QString contact;

    QString dumpPath() const; // empty when the names are none of ours
};

class Faultnote : public QDialog {
    Q_OBJECT

public:
    explicit Faultnote(const CrashDetails &details);
    ~Faultnote() override;

    void reject() override;

private:
    void upload();
    void setUploading(bool uploading);

    std::unique_ptr<Ui::Dialog> ui;
    const CrashDetails details;
    bool isUploading = false;
    bool closeAfterwards = false;
};
