#include "tools/share/ftpsession.h"

#include "tools/share/ftpprofile.h"
#include "tools/share/libcurl.h"

#include <QIODevice>
#include <QUrl>

constexpr int defaultPort = 21;
// A server that says nothing for so many seconds has gone.
constexpr long patience = 30;

static int onProgress(void *session, curl_off_t, curl_off_t, curl_off_t, curl_off_t sent)
{
    return !(*static_cast<FtpSession::Progress *>(session))(sent);
}

static size_t readContent(char *buffer, size_t size, size_t count, void *device)
{
    const qint64 read = static_cast<QIODevice *>(device)->read(buffer, qint64(size * count));
    return read < 0 ? CURL_READFUNC_ABORT : size_t(read);
}

static size_t collect(char *data, size_t size, size_t count, void *bytes)
{
    static_cast<QByteArray *>(bytes)->append(data, int(size * count));
    return size * count;
}

FtpSession::FtpSession(const FtpProfile &profile, const Progress &progress)
    : curl(LibCurl::instance())
    , handle(curl ? curl->init() : nullptr)
    , profile(profile)
    , progress(progress)
{
}

FtpSession::~FtpSession()
{
    if (handle)
        curl->cleanup(handle);
}

// The options of one request; the connection stays open between them.
void FtpSession::begin(const QString &path)
{
    QUrl server;
    server.setScheme("ftp");
    server.setHost(profile.hostName());
    server.setPort(profile.port > 0 ? profile.port : defaultPort);
    // Counted from the root, not from the user's folder.
    const QByteArray address = server.toEncoded() + "/%2F" + QUrl::toPercentEncoding(path.mid(1), "/");
    curl->reset(handle);
    curl->setOption(handle, CURLOPT_URL, address.constData());
    curl->setOption(handle, CURLOPT_PROTOCOLS_STR, "ftp");
    if (!profile.user.isEmpty()) {
        curl->setOption(handle, CURLOPT_USERNAME, profile.user.toUtf8().constData());
        curl->setOption(handle, CURLOPT_PASSWORD, profile.password.toUtf8().constData());
    }
    if (!profile.passive)
        curl->setOption(handle, CURLOPT_FTPPORT, "-");
    curl->setOption(handle, CURLOPT_FTP_FILEMETHOD, long(CURLFTPMETHOD_SINGLECWD));
    curl->setOption(handle, CURLOPT_CONNECTTIMEOUT, patience);
    curl->setOption(handle, CURLOPT_FTP_RESPONSE_TIMEOUT, patience);
    curl->setOption(handle, CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl->setOption(handle, CURLOPT_LOW_SPEED_TIME, patience);
    curl->setOption(handle, CURLOPT_NOSIGNAL, 1L);
    curl->setOption(handle, CURLOPT_NOPROGRESS, 0L);
    curl->setOption(handle, CURLOPT_XFERINFOFUNCTION, onProgress);
    curl->setOption(handle, CURLOPT_XFERINFODATA, &progress);
}

FtpSession::Result FtpSession::perform()
{
    switch (const CURLcode code = curl->perform(handle)) {
    case CURLE_OK:
        return Done;
    case CURLE_LOGIN_DENIED:
        return LoginRefused;
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_CONNECT:
    case CURLE_FTP_WEIRD_SERVER_REPLY:
    case CURLE_URL_MALFORMAT:
        return NoConnection;
    case CURLE_ABORTED_BY_CALLBACK:
        return Interrupted;
    default:
        return code == CURLE_OPERATION_TIMEDOUT || code == CURLE_RECV_ERROR || code == CURLE_SEND_ERROR ? NoConnection
                                                                                                        : Refused;
    }
}

// Names may hold line breaks here, and the next line would be a command.
static bool isSafe(const QString &path)
{
    return std::none_of(path.begin(), path.end(), [](QChar c) { return c == '\r' || c == '\n' || c.isNull(); });
}

FtpSession::Result FtpSession::logIn()
{
    return handle && profile.hasFtpAddress() ? enter("/") : NoConnection;
}

FtpSession::Result FtpSession::enter(const QString &folder)
{
    if (!isSafe(folder))
        return Refused;
    begin(folder);
    curl->setOption(handle, CURLOPT_NOBODY, 1L);
    return perform();
}

FtpSession::Result FtpSession::makeFolder(const QString &folder)
{
    if (!isSafe(folder))
        return Refused;
    begin("/");
    curl_slist *commands = curl->append(nullptr, ("MKD " + folder.chopped(1).toUtf8()).constData());
    curl->setOption(handle, CURLOPT_NOBODY, 1L);
    curl->setOption(handle, CURLOPT_QUOTE, commands);
    const Result result = perform();
    curl->freeList(commands);
    return result;
}

FtpSession::Result FtpSession::list(const QString &folder, QStringList *names)
{
    QByteArray listing;
    begin(folder);
    curl->setOption(handle, CURLOPT_DIRLISTONLY, 1L);
    curl->setOption(handle, CURLOPT_WRITEFUNCTION, collect);
    curl->setOption(handle, CURLOPT_WRITEDATA, &listing);
    const Result result = perform();
    const QStringList lines = QString::fromUtf8(listing).split('\n', Qt::SkipEmptyParts);
    for (const QString &line : lines)
        names->append(line.section('/', -1).remove('\r'));
    return result;
}

FtpSession::Result FtpSession::findFile(const QString &path)
{
    if (!isSafe(path))
        return Refused;
    QByteArray size; // which would go to the standard output
    begin(path);
    curl->setOption(handle, CURLOPT_NOBODY, 1L);
    curl->setOption(handle, CURLOPT_WRITEFUNCTION, collect);
    curl->setOption(handle, CURLOPT_WRITEDATA, &size);
    return perform();
}

FtpSession::Result FtpSession::put(const QString &path, QIODevice *content)
{
    if (!isSafe(path))
        return Refused;
    begin(path);
    curl->setOption(handle, CURLOPT_UPLOAD, 1L);
    curl->setOption(handle, CURLOPT_FTP_CREATE_MISSING_DIRS, long(CURLFTP_CREATE_DIR_RETRY));
    curl->setOption(handle, CURLOPT_READFUNCTION, readContent);
    curl->setOption(handle, CURLOPT_READDATA, content);
    curl->setOption(handle, CURLOPT_INFILESIZE_LARGE, curl_off_t(content->size()));
    return perform();
}
