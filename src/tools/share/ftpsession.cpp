#include "tools/share/ftpsession.h"

#include "platform/connection.h"
#include "platform/lastslash.h"
#include "tools/share/ftpprofile.h"
#include "tools/share/libcurl.h"

#include <QIODevice>
#include <QUrl>

constexpr int defaultPort = 21;
constexpr int encryptedPort = 990;
// A server that says nothing for so many seconds has gone.
constexpr long patience = 30;
constexpr int maxReplyLength = 300;

static int onProgress(void *progress, curl_off_t, curl_off_t, curl_off_t total, curl_off_t sent)
{
    return !(*static_cast<FtpSession::Progress *>(progress))(sent, total);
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

// Names may hold line breaks here, and the next line would be a command.
static bool isSafe(const QString &path)
{
    return std::none_of(path.begin(), path.end(), [](QChar c) { return c == '\r' || c == '\n' || c.isNull(); });
}

static size_t keepLine(char *line, size_t size, size_t count, void *lastReply)
{
    *static_cast<QByteArray *>(lastReply) = QByteArray(line, int(size * count)).trimmed();
    return size * count;
}

// From the best one down.
static const struct {
    long use, version;
} protections[] = {
    // Many servers take a file only in the TLS session of the log-in, which can't be resumed in time with TLS 1.3.
    { CURLUSESSL_TRY, CURL_SSLVERSION_TLSv1_2 | CURL_SSLVERSION_MAX_TLSv1_2 },
    { CURLUSESSL_TRY, CURL_SSLVERSION_DEFAULT },
    // The log-in alone.
    { CURLUSESSL_CONTROL, CURL_SSLVERSION_DEFAULT },
    { CURLUSESSL_NONE, CURL_SSLVERSION_DEFAULT },
};
constexpr int lastForAll = 1, loginAlone = 2, noProtection = 3;

FtpSession::FtpSession(const FtpProfile &profile, const Progress &progress)
    : curl(LibCurl::instance())
    , handle(curl ? curl->init() : nullptr)
    , profile(profile)
    , progress(progress)
    // libcurl 7.88 forgets to encrypt files when the server calls back.
    , passive(profile.passive || profile.insistsOnTls())
    , beginsWithTls(profile.insistsOnTls() || profile.port == encryptedPort)
    , protection(passive ? 0 : loginAlone)
{
}

FtpSession::~FtpSession()
{
    hangUp();
}

// The library says goodbye and would wait for the answer, half a minute if the server is silent.
void FtpSession::hangUp()
{
    if (!handle)
        return;
    curl_socket_t socket = CURL_SOCKET_BAD;
    if (curl->getInfo(handle, CURLINFO_ACTIVESOCKET, &socket) == CURLE_OK && socket != CURL_SOCKET_BAD)
        platform::stopReceiving(socket);
    curl->cleanup(handle);
    handle = nullptr;
}

// The connection stays open between requests. An empty path is the user's own folder.
void FtpSession::setOptions(const QString &path)
{
    QUrl server;
    server.setScheme(beginsWithTls ? "ftps" : "ftp");
    server.setHost(profile.hostName());
    server.setPort(profile.port > 0 ? profile.port : defaultPort);
    // "%2F" counts from the root.
    const QByteArray address
        = server.toEncoded() + (path.isEmpty() ? "/" : "/%2F" + QUrl::toPercentEncoding(path.mid(1), "/"));
    curl->reset(handle);
    curl->setOption(handle, CURLOPT_URL, address.constData());
    curl->setOption(handle, CURLOPT_PROTOCOLS_STR, "ftp,ftps");
    if (!profile.user.isEmpty()) {
        curl->setOption(handle, CURLOPT_USERNAME, profile.user.toUtf8().constData());
        curl->setOption(handle, CURLOPT_PASSWORD, profile.password.toUtf8().constData());
    }
    const long use = profile.insistsOnTls() ? long(CURLUSESSL_ALL) : protections[protection].use;
    curl->setOption(handle, CURLOPT_USE_SSL, use);
    curl->setOption(handle, CURLOPT_FTPSSLAUTH, long(CURLFTPAUTH_TLS));
    curl->setOption(handle, CURLOPT_SSLVERSION, protections[protection].version);
    if (!profile.insistsOnTls()) {
        // Most home servers have made their certificate themselves. Without this, the password would go in the clear.
        curl->setOption(handle, CURLOPT_SSL_VERIFYPEER, 0L);
        curl->setOption(handle, CURLOPT_SSL_VERIFYHOST, 0L);
        // The system's certificates would be read for each file all the same.
        curl->setOption(handle, CURLOPT_CAINFO, nullptr);
        curl->setOption(handle, CURLOPT_CAPATH, nullptr);
    }
    if (!passive)
        curl->setOption(handle, CURLOPT_FTPPORT, "-");
    curl->setOption(handle, CURLOPT_FTP_FILEMETHOD, long(CURLFTPMETHOD_SINGLECWD));
    curl->setOption(handle, CURLOPT_CONNECTTIMEOUT, patience);
    curl->setOption(handle, CURLOPT_FTP_RESPONSE_TIMEOUT, patience);
    curl->setOption(handle, CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl->setOption(handle, CURLOPT_LOW_SPEED_TIME, patience);
    curl->setOption(handle, CURLOPT_NOSIGNAL, 1L);
    curl->setOption(handle, CURLOPT_QUICK_EXIT, 1L); // leaves a hanging search for the host behind
    curl->setOption(handle, CURLOPT_HEADERFUNCTION, keepLine);
    curl->setOption(handle, CURLOPT_HEADERDATA, &lastReply);
    curl->setOption(handle, CURLOPT_NOPROGRESS, 0L);
    curl->setOption(handle, CURLOPT_XFERINFOFUNCTION, onProgress);
    curl->setOption(handle, CURLOPT_XFERINFODATA, &progress);
}

static FtpSession::Result resultOf(CURLcode code)
{
    switch (code) {
    case CURLE_OK:
        return FtpSession::Done;
    case CURLE_LOGIN_DENIED:
        return FtpSession::LoginRefused;
    case CURLE_ABORTED_BY_CALLBACK:
        return FtpSession::Interrupted;
    case CURLE_REMOTE_ACCESS_DENIED:
    case CURLE_REMOTE_FILE_NOT_FOUND:
    case CURLE_FTP_COULDNT_RETR_FILE:
    case CURLE_UPLOAD_FAILED:
        return FtpSession::Refused;
    default:
        return FtpSession::NoConnection;
    }
}

FtpSession::Result FtpSession::request(const QString &path, const std::function<void()> &prepare)
{
    failure.clear();
    if (!handle || !isSafe(path))
        return handle ? Refused : NoConnection;
    CURLcode code;
    do {
        lastReply.clear();
        setOptions(path);
        prepare();
        code = curl->perform(handle);
    } while (isAboutTls(code) && tryOtherProtection(code));
    if (code != CURLE_OK)
        failure = reasonOf(code);
    const Result result = resultOf(code);
    // An answer that is still to come would be taken for that to the next request.
    if (result == NoConnection)
        connectAnew();
    return result;
}

bool FtpSession::isAboutTls(int code) const
{
    if (code == CURLE_OK || !loggedIn)
        return code == CURLE_SSL_CONNECT_ERROR || code == CURLE_USE_SSL_FAILED;
    // Some say only when a file comes that they can't take it encrypted, or not so, and some say nothing. Then the
    // library asks for another connection and misunderstands the answer.
    const int reply = lastReply.left(3).toInt();
    return code == CURLE_SSL_CONNECT_ERROR || code == CURLE_USE_SSL_FAILED || code == CURLE_FTP_WEIRD_PASV_REPLY
        || reply == 521 || reply == 522 || reply == 534 || reply == 536;
}

// The password goes in the clear only to servers that don't offer anything else, not after a handshake has failed.
bool FtpSession::tryOtherProtection(int code)
{
    const int last = profile.insistsOnTls() ? lastForAll
        : loggedIn                          ? loginAlone
        : code == CURLE_USE_SSL_FAILED      ? noProtection
                                            : lastForAll;
    if (beginsWithTls && !loggedIn) {
        beginsWithTls = false; // the server greets first and wants to be asked
    } else if (loggedIn && !passive) {
        passive = true;
        protection = 0;
    } else if (protection < last) {
        ++protection;
    } else {
        return false;
    }
    return connectAnew();
}

bool FtpSession::connectAnew()
{
    hangUp();
    handle = curl->init();
    return handle;
}

QString FtpSession::reasonOf(int code) const
{
    if (code == CURLE_ABORTED_BY_CALLBACK)
        return QString();
    if (code == CURLE_PEER_FAILED_VERIFICATION)
        return tr("The server's certificate is not valid.");
    if (code == CURLE_USE_SSL_FAILED)
        return tr("The server offers no encryption.");
    if (lastReply.left(3).toInt() >= 400)
        return QString::fromUtf8(lastReply.left(maxReplyLength));
    return QString::fromUtf8(curl->errorText(CURLcode(code)));
}

FtpSession::Result FtpSession::logIn()
{
    if (!profile.hasFtpAddress())
        return NoConnection;
    const Result result = request(QString(), [this] { curl->setOption(handle, CURLOPT_NOBODY, 1L); });
    loggedIn = result == Done;
    const char *folder = nullptr;
    if (loggedIn && curl->getInfo(handle, CURLINFO_FTP_ENTRY_PATH, &folder) == CURLE_OK && folder && *folder == '/')
        home = platform::withLastSlash(QString::fromUtf8(folder));
    return result;
}

FtpSession::Result FtpSession::enter(const QString &folder)
{
    return request(folder, [this] { curl->setOption(handle, CURLOPT_NOBODY, 1L); });
}

void FtpSession::makeFolder(const QString &folder)
{
    if (!isSafe(folder))
        return;
    // With the star a refusal, as of a folder that exists, doesn't end the connection.
    curl_slist *commands = curl->append(nullptr, ("*MKD " + folder.chopped(1).toUtf8()).constData());
    request(QString(), [&] {
        curl->setOption(handle, CURLOPT_NOBODY, 1L);
        curl->setOption(handle, CURLOPT_QUOTE, commands);
    });
    curl->freeList(commands);
}

FtpSession::Result FtpSession::list(const QString &folder, QStringList *names)
{
    QByteArray listing;
    const Result result = request(folder, [&] {
        listing.clear();
        curl->setOption(handle, CURLOPT_DIRLISTONLY, 1L);
        curl->setOption(handle, CURLOPT_WRITEFUNCTION, collect);
        curl->setOption(handle, CURLOPT_WRITEDATA, &listing);
    });
    const QStringList lines = QString::fromUtf8(listing).split('\n', Qt::SkipEmptyParts);
    for (const QString &line : lines)
        names->append(line.section('/', -1).remove('\r'));
    return result;
}

FtpSession::Result FtpSession::findFile(const QString &path, qint64 *size)
{
    QByteArray text; // which would go to the standard output
    const Result result = request(path, [&] {
        curl->setOption(handle, CURLOPT_NOBODY, 1L);
        curl->setOption(handle, CURLOPT_WRITEFUNCTION, collect);
        curl->setOption(handle, CURLOPT_WRITEDATA, &text);
    });
    curl_off_t length = -1;
    if (result == Done)
        curl->getInfo(handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    if (size)
        *size = length;
    return result;
}

FtpSession::Result FtpSession::put(const QString &path, QIODevice *content)
{
    return request(path, [&] {
        content->seek(0);
        curl->setOption(handle, CURLOPT_UPLOAD, 1L);
        curl->setOption(handle, CURLOPT_READFUNCTION, readContent);
        curl->setOption(handle, CURLOPT_READDATA, content);
        curl->setOption(handle, CURLOPT_INFILESIZE_LARGE, curl_off_t(content->size()));
    });
}
