// What the MediaInfo library knows of one film or sound file. Without the library every value is empty.
// A local object of one thread.
#pragma once

#include <QString>

class MediaInfo {
public:
    enum StreamKind { General = 0, Video = 1, Audio = 2 };

    explicit MediaInfo(const QString &path);
    ~MediaInfo();
    Q_DISABLE_COPY(MediaInfo)

    // The value for the first stream of that kind.
    QString get(int streamKind, const QString &parameter) const;

private:
    void *handle = nullptr;
};
