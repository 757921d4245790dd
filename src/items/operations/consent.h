// What a change of files needs the user's yes for, and what it has to tell him. Workers change the files and can't ask.
// So the work is first rehearsed: it goes through each file, hands its questions over here, and writes nothing. Then
// the GUI thread asks each question once for all files that it is about.
#pragma once

#include <QMap>
#include <QMutex>
#include <QSet>
#include <QStringList>

class QWidget;

class Consent {
public:
    struct Question {
        QString title, text;
        uint number = 0; // the DlgMessage number under which a yes may be remembered
        int type = 0;    // DlgMessage::YesNo or OkCancel
    };

    explicit Consent(bool forManyFiles = false)
        : forManyFiles(forManyFiles)
    {
    }

    // GUI thread. ask() ends the rehearsal, and answers those of the files that the user doesn't want to be spared.
    QStringList ask(QWidget *parent, QStringList files);
    void showWarnings(QWidget *parent);
    // The files that came upon a question during the work and have been left alone.
    QStringList takeWaitingFiles();
    static bool ask(QWidget *parent, const Question &question);

    // Any thread
    bool isRehearsal() const { return rehearsal; }
    // False: leave the file as it is.
    bool has(const Question &question, const QString &path);
    void warn(const QString &text, const QString &path);
    QStringList warnings() const { return warnedFiles.keys(); }

private:
    struct OpenQuestion {
        Question question;
        QSet<QString> files;
    };

    const bool forManyFiles;
    bool rehearsal = true; // changes only between the jobs
    QMutex mutex;
    QMap<QString, OpenQuestion> open; // by text
    QSet<QString> agreed;
    QStringList waitingFiles;
    QMap<QString, QStringList> warnedFiles;
};
