// Puts the reports of one batch run into words, and counts what its summary tells. GUI thread.
#pragma once

#include "tools/convert/engine/convertthread.h"

#include <QCoreApplication>
#include <QDateTime>

class ConvertLog {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert)

public:
    // Each answers the lines that the log gets, without the last line end. Empty: none.
    static QString loadText(const QString &path);
    QString loadedText(const QString &path, const ConvertThread::MapInfo &info, int status, const QString &reason);
    QString savedText(const QString &path, const ConvertThread::MapInfo &info, const ConvertOutcome &outcome);
    QString stepFailedText(const QString &path, const QString &step);
    static QString passedOverText(const QStringList &films);
    static QString infoText(const QString &path, const QString &text);
    QString errorList() const;
    QString summary(int inputFiles, const ConvertThread::Counts &counts) const;

    int errorCount() const { return loadErrors.size() + saveErrors.size() + stepErrors.size(); }
    int loadedFiles() const { return loaded; }

    static QString remainingText(int milliseconds);
    static QString stayedText(int originals);
    // Before a run: what its results lack of their originals, a line each.
    static QString changesText(const ConvertSettings &settings);

private:
    const QDateTime startTime = QDateTime::currentDateTime();
    QStringList loadErrors, saveErrors, stepErrors;
    qint64 totalInputSize = 0, totalOutputSize = 0;
    int loaded = 0;
};
