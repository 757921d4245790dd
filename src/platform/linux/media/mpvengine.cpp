// The thread that renders must not wait for libmpv, which may be waiting for it. So commands are
// sent without waiting, and properties are known from their change events.
#include "platform/linux/media/entrypoints.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QOpenGLContext>
#include <QTransform>

#include <mpv/client.h>
#include <mpv/render_gl.h>

#include <clocale>
#include <map>

namespace {

// initialize() sets these between mpv_create() and mpv_initialize(). The results are ignored, so
// an option that the installed libmpv doesn't know is passed over and doesn't keep the player from
// starting.
const struct {
    const char *name, *value;
} options[] = {
    { "sws-allow-zimg", "no" }, // it would convert a snapshot's primaries, which the screen shows as they are
    { "vo", "libmpv" },
    // Newer versions prefer finer filters, with which films now and then stay black without a graphics card's driver.
    { "scale", "bilinear" },
    { "cscale", "bilinear" },
    { "dscale", "bilinear" },
    { "hwdec", "auto-copy-safe" },
    { "video-timing-offset", "0" }, // or every frame would hold the GUI thread until it is due
    { "keep-open", "yes" },
    { "keep-open-pause", "no" },
    { "audio-fallback-to-null", "yes" },
    // What the desktop's volume control shows
    { "audio-client-name", "Vistoria" },
    { "title", "${media-title}" },
    { "osd-level", "0" },
    { "sid", "no" },
    { "load-scripts", "no" },
    { "osc", "no" },
    { "load-stats-overlay", "no" },
    { "load-osd-console", "no" },
    { "load-auto-profiles", "no" },
    // A play list under a film's name must not make us open other files or addresses.
    { "ytdl", "no" },
    { "access-references", "no" },
    { "autoload-files", "no" },
};

// Passed as user data to mpv_observe_property(); handleEvent() casts it back from the change
// event.
enum Property { DurationProperty = 1, PositionProperty, EndProperty };

// The result points into the event's own data, which lasts only until the next mpv_wait_event(). A
// node that is no map, such as the empty result of a failed command, gives null.
const mpv_node *member(const mpv_node &map, const char *key)
{
    for (int i = 0; map.format == MPV_FORMAT_NODE_MAP && i < map.u.list->num; ++i) {
        if (!qstrcmp(map.u.list->keys[i], key))
            return &map.u.list->values[i];
    }
    return nullptr;
}

bool flag(const mpv_node &map, const char *key)
{
    const mpv_node *node = member(map, key);
    return node && node->format == MPV_FORMAT_FLAG && node->u.flag;
}

// The -1 for a missing number equals the "no entry" value of wantedEntry.
qint64 number(const mpv_node &map, const char *key)
{
    const mpv_node *node = member(map, key);
    return node && node->format == MPV_FORMAT_INT64 ? node->u.int64 : -1;
}

// libmpv drops a track that it cannot decode, and plays the others.
bool isDropped(const mpv_node &tracks, const char *kind)
{
    // True needs at least one track of the kind and none selected: two unselected sound tracks
    // count as dropped, a film without sound does not.
    bool present = false;
    for (int i = 0; tracks.format == MPV_FORMAT_NODE_ARRAY && i < tracks.u.list->num; ++i) {
        const mpv_node &track = tracks.u.list->values[i];
        const mpv_node *type = member(track, "type");
        // Album art is listed as a video track. Counted here, an unselected cover would make a
        // song look like a film without its picture.
        if (!type || type->format != MPV_FORMAT_STRING || qstrcmp(type->u.string, kind) || flag(track, "albumart"))
            continue;
        if (flag(track, "selected"))
            return false;
        present = true;
    }
    return present;
}

// libmpv's own text for a missing decoder is "something happened".
QString reasonFor(int error)
{
    switch (error) {
    case MPV_ERROR_LOADING_FAILED:
        return QCoreApplication::translate("MediaEngine", "it could not be read");
    case MPV_ERROR_UNKNOWN_FORMAT:
        return QCoreApplication::translate("MediaEngine", "it is damaged, or its format is unknown");
    case MPV_ERROR_AO_INIT_FAILED:
    case MPV_ERROR_VO_INIT_FAILED:
        return mpv_error_string(error);
    default:
        return QCoreApplication::translate("MediaEngine", "its codec is missing, or it is damaged");
    }
}

// 1500 becomes "1.500". The three decimals keep whole milliseconds, and QByteArray::number()
// writes a point in every locale.
QByteArray seconds(qint64 ms)
{
    return QByteArray::number(ms / 1000.0, 'f', 3);
}

// Loading needs a path, a state other than Stopped and a renderer. setState() and setSurfaceSize()
// both end in load(), so either may come first, and the one that completes the set starts the
// medium.
class MpvEngine : public platform::MediaEngine {
public:
    // The second pair of parentheses runs the function that close() returns, so destruction waits
    // here for the player to end. After an earlier close() it finds nothing left to do.
    ~MpvEngine() override { close()(); }
    std::function<void()> close() override;
    bool initialize();

    void setMedia(const QString &path, qint64 startMs) override;
    void setState(State state) override;
    State state() const override { return currentState; }
    void seek(qint64 ms, bool exact) override;
    // The last reported time is that of the last frame, short of the duration: with 9960 of 10000
    // ms reported, this gives 10000 at the end.
    qint64 position() const override { return atEnd ? qMax(duration(), positionMs) : positionMs; }
    // Until the new medium is loaded, durationMs may still hold the value of the one before.
    qint64 duration() const override { return loaded ? durationMs : 0; }
    void setLoop(bool loop) override { command({ "set", "loop-file", loop ? "inf" : "no" }); }
    void setVolume(float volume) override { command({ "set", "volume", QByteArray::number(volume * 100.0) }); }
    void setLogHandler(std::function<void(const char *)> handler) override;
    bool setSurfaceSize(int width, int height) override;
    void releaseSurface() override;
    void renderVideo(int frameBuffer) override;
    void snapshot(std::function<void(const QImage &)> done) override;

private:
    using Reply = std::function<void(const mpv_node &)>;

    void command(const QByteArrayList &words, Reply reply = nullptr);
    void load();
    void unload();
    bool createRenderer();
    void readEvents();
    void handleEvent(const mpv_event &event);
    void onPropertyChanged(Property which, const mpv_event_property &property);
    void onFileEnded(const mpv_event_end_file &end);
    void checkTracks(const mpv_event_property &list);

    // Queued calls addressed to it are dropped when it is destroyed, so none of them reaches an
    // engine that is gone.
    QObject receiver; // takes the callbacks to the GUI thread
    mpv_handle *player = nullptr;
    mpv_render_context *renderer = nullptr;
    QSize surface;
    // Handlers by command id. An entry leaves the map when its reply arrives.
    std::map<uint64_t, Reply> replies;
    uint64_t lastReplyId = 0;
    std::function<void(const char *)> logHandler;

    QByteArray mediaPath;
    State currentState = Stopped;
    // Events of the medium before may still arrive; these tell them apart.
    int generation = 0;
    // wantedEntry is -1 from unload() until loadfile has replied. startedEntry follows
    // MPV_EVENT_START_FILE, whichever medium that was for.
    qint64 wantedEntry = -1, startedEntry = -1;
    // requested: loadfile was sent and not yet taken back. loaded: libmpv has opened that same
    // entry.
    bool requested = false, loaded = false, atEnd = false;
    // positionMs is also where the next load() starts, so it must be right before loading and
    // survive unload().
    qint64 positionMs = 0, durationMs = 0;
};

// Closing has two steps. The render context goes first, since it must be freed before the player
// and with its OpenGL context current. The returned function does the slow rest; it holds only the
// handle, so it may outlive the engine. It must be called exactly once.
std::function<void()> MpvEngine::close()
{
    releaseSurface();
    // The callback's data is this object, which may be destroyed before the returned function
    // runs.
    if (player)
        mpv_set_wakeup_callback(player, nullptr, nullptr);
    return [ended = std::exchange(player, nullptr)] {
        if (ended)
            mpv_terminate_destroy(ended);
    };
}

bool MpvEngine::initialize()
{
    setlocale(LC_NUMERIC, "C"); // libmpv refuses to start otherwise
    player = mpv_create();
    if (!player)
        return false;
    for (const auto &option : options)
        mpv_set_option_string(player, option.name, option.value);
    // The handle stays in player, and the destructor ends it.
    if (mpv_initialize(player) < 0)
        return false;
    // Each observed property also sends a first event with its present value, or with
    // MPV_FORMAT_NONE while it has none.
    mpv_observe_property(player, DurationProperty, "duration", MPV_FORMAT_DOUBLE);
    mpv_observe_property(player, PositionProperty, "time-pos", MPV_FORMAT_DOUBLE);
    mpv_observe_property(player, EndProperty, "eof-reached", MPV_FORMAT_FLAG);
    // Called on a thread of libmpv, where the client API must not be used, hence the queued call.
    // Several wakeups may stand for many events or for none, so readEvents() empties the queue
    // each time.
    const auto wakeUp = [](void *data) {
        auto *self = static_cast<MpvEngine *>(data);
        QMetaObject::invokeMethod(
            &self->receiver, [self] { self->readEvents(); }, Qt::QueuedConnection);
    };
    mpv_set_wakeup_callback(player, wakeUp, this);
    return true;
}

// The word pointers need to last only for this call, as libmpv copies them. The handler is stored
// after sending, which is early enough because replies are read later, in readEvents(). If sending
// fails, the handler is dropped uncalled.
void MpvEngine::command(const QByteArrayList &words, Reply reply)
{
    std::vector<const char *> arguments;
    for (const QByteArray &word : words)
        arguments.push_back(word.constData());
    arguments.push_back(nullptr);
    if (mpv_command_async(player, ++lastReplyId, arguments.data()) >= 0 && reply)
        replies[lastReplyId] = std::move(reply);
}

// Messages arrive as events, so the handler runs from readEvents() and not on libmpv's threads. An
// empty handler turns them off.
void MpvEngine::setLogHandler(std::function<void(const char *)> handler)
{
    logHandler = std::move(handler);
    mpv_request_log_messages(player, logHandler ? "v" : "no");
}

void MpvEngine::setMedia(const QString &path, qint64 startMs)
{
    // Must come first: it unloads the former medium and sets positionMs to 0, which would
    // otherwise wipe out startMs. The new medium is loaded only by a later setState().
    setState(Stopped);
    // Anything but an absolute path could be taken for an address.
    mediaPath = QFile::encodeName(QFileInfo(path).absoluteFilePath());
    positionMs = qMax<qint64>(0, startMs);
}

void MpvEngine::load()
{
    // With "vo" set to "libmpv", pictures need the render context, so loading waits for
    // setSurfaceSize().
    if (requested || !renderer || currentState == Stopped)
        return;
    requested = true;
    // The option outlasts a file, so it is reset with "none" when starting at the beginning. 90500
    // ms gives "90.500".
    command({ "set", "start", positionMs > 0 ? seconds(positionMs) : "none" });
    // If unload() ran while the reply was on its way, generation has moved on and the id of the
    // abandoned entry is ignored. Otherwise the id must be in place before MPV_EVENT_FILE_LOADED
    // is handled.
    command({ "loadfile", mediaPath }, [this, asked = generation](const mpv_node &result) {
        if (asked == generation)
            wantedEntry = number(result, "playlist_entry_id");
    });
}

// With wantedEntry at -1, the end event caused by "stop" matches nothing in onFileEnded() and
// isn't reported as an error. State and positionMs stay, so a later load() resumes at the same
// place.
void MpvEngine::unload()
{
    if (requested)
        command({ "stop" });
    ++generation;
    wantedEntry = -1;
    requested = loaded = atEnd = false;
}

void MpvEngine::setState(State state)
{
    if (state == currentState || mediaPath.isEmpty())
        return;
    // Set before load(), which refuses to work while the state is Stopped.
    currentState = state;
    if (state == Stopped) {
        unload();
        positionMs = 0;
    } else {
        // Sent before loadfile, so that a medium opened in the Paused state doesn't start to play.
        command({ "set", "pause", state == Paused ? "yes" : "no" });
        load();
    }
    onState(state);
}

// position() gives the target at once, without waiting for libmpv. If nothing was requested yet,
// storing it is enough, since load() starts there.
void MpvEngine::seek(qint64 ms, bool exact)
{
    positionMs = ms;
    atEnd = false;
    if (loaded) {
        command({ "seek", seconds(ms), exact ? "absolute+exact" : "absolute+keyframes" });
    } else if (requested) {
        // The file is still opening with the old start time, so it is asked for again. unload()
        // clears requested, without which load() would return at once.
        unload();
        load();
    }
}

void MpvEngine::readEvents()
{
    // The timeout of 0 makes mpv_wait_event() return at once when the queue is empty.
    for (const mpv_event *event; (event = mpv_wait_event(player, 0))->event_id != MPV_EVENT_NONE;)
        handleEvent(*event);
}

void MpvEngine::handleEvent(const mpv_event &event)
{
    switch (event.event_id) {
    case MPV_EVENT_COMMAND_REPLY:
        // Taken out of the map before it runs, because a handler may send commands that add to the
        // map, as the one in snapshot() does.
        if (const auto reply = replies.extract(event.reply_userdata))
            reply.mapped()(static_cast<const mpv_event_command *>(event.data)->result);
        break;
    case MPV_EVENT_START_FILE:
        startedEntry = static_cast<const mpv_event_start_file *>(event.data)->playlist_entry_id;
        break;
    case MPV_EVENT_FILE_LOADED:
        // This event carries no entry id, so the one from the last start event is compared. A
        // medium replaced while it was opening does not count as loaded.
        loaded = startedEntry == wantedEntry;
        onTimeChanged();
        break;
    case MPV_EVENT_PLAYBACK_RESTART:
        // Sound alone brings no frame that would wipe the last one of the film before.
        onFrame();
        // Playback also restarts after a seek, so the tracks are checked again and
        // onCodecMissing() may be called more than once for a medium.
        if (loaded)
            mpv_get_property_async(player, generation, "track-list", MPV_FORMAT_NODE);
        break;
    case MPV_EVENT_GET_PROPERTY_REPLY:
        if (event.reply_userdata == uint64_t(generation))
            checkTracks(*static_cast<const mpv_event_property *>(event.data));
        break;
    case MPV_EVENT_END_FILE:
        onFileEnded(*static_cast<const mpv_event_end_file *>(event.data));
        break;
    case MPV_EVENT_PROPERTY_CHANGE:
        onPropertyChanged(Property(event.reply_userdata), *static_cast<const mpv_event_property *>(event.data));
        break;
    case MPV_EVENT_LOG_MESSAGE:
        if (logHandler)
            logHandler(static_cast<const mpv_event_log_message *>(event.data)->text);
        break;
    default:
        break;
    }
}

void MpvEngine::onPropertyChanged(Property which, const mpv_event_property &property)
{
    // A property without a value counts as 0, which resets the duration.
    const double value = property.format == MPV_FORMAT_DOUBLE ? *static_cast<const double *>(property.data) : 0;
    switch (which) {
    case DurationProperty:
        durationMs = qRound64(value * 1000);
        onTimeChanged();
        break;
    case PositionProperty:
        // Before loading, positionMs holds the wanted start, and a time left over from the former
        // medium must not replace it.
        if (!loaded || property.format == MPV_FORMAT_NONE)
            break;
        positionMs = qMax<qint64>(0, qRound64(value * 1000));
        if (currentState == Paused)
            onTimeChanged();
        break;
    case EndProperty:
        // libmpv stores a flag as an int.
        atEnd = loaded && property.format == MPV_FORMAT_FLAG && *static_cast<const int *>(property.data);
        // "keep-open-pause" is off, so the pause is set here. A medium that reaches its end while
        // already paused brings no onEnded().
        if (atEnd && currentState == Playing) {
            setState(Paused);
            onTimeChanged();
            onEnded();
        }
        break;
    }
}

// A whole medium stays open at its end, so this one has nothing to show.
void MpvEngine::onFileEnded(const mpv_event_end_file &end)
{
    if (end.playlist_entry_id != wantedEntry)
        return;
    // When onError() is called, state() is already Stopped and position() is 0.
    setState(Stopped);
    onFrame();
    onError(reasonFor(end.error));
}

void MpvEngine::checkTracks(const mpv_event_property &list)
{
    if (list.format != MPV_FORMAT_NODE)
        return;
    const auto &tracks = *static_cast<const mpv_node *>(list.data);
    // With both kinds dropped, only the picture is reported.
    const bool withoutPicture = isDropped(tracks, "video");
    if (withoutPicture || isDropped(tracks, "audio"))
        onCodecMissing(withoutPicture);
}

// The caller's OpenGL context must be current, as the function addresses are looked up in it. On
// failure renderer stays null, and the next setSurfaceSize() tries again.
bool MpvEngine::createRenderer()
{
    mpv_opengl_init_params openGl = {};
    openGl.get_proc_address = [](void *, const char *name) -> void * {
        const QOpenGLContext *context = QOpenGLContext::currentContext();
        return context ? reinterpret_cast<void *>(context->getProcAddress(name)) : nullptr;
    };
    mpv_render_param params[] = { { MPV_RENDER_PARAM_API_TYPE, const_cast<char *>(MPV_RENDER_API_TYPE_OPENGL) },
        { MPV_RENDER_PARAM_OPENGL_INIT_PARAMS, &openGl }, {} };
    if (mpv_render_context_create(&renderer, player, params) < 0)
        return false;
    // Like the wakeup callback, this runs outside the GUI thread and may not call libmpv, so it
    // only queues onFrame().
    const auto frameDue = [](void *data) {
        auto *self = static_cast<MpvEngine *>(data);
        QMetaObject::invokeMethod(
            &self->receiver, [self] { self->onFrame(); }, Qt::QueuedConnection);
    };
    mpv_render_context_set_update_callback(renderer, frameDue, this);
    return true;
}

bool MpvEngine::setSurfaceSize(int width, int height)
{
    surface = QSize(width, height);
    if (!renderer && !createRenderer())
        return false;
    load();
    return true;
}

void MpvEngine::releaseSurface()
{
    if (!renderer)
        return;
    // The medium is given up along with its output, but state and position remain, and the next
    // setSurfaceSize() loads it again from there.
    unload();
    mpv_render_context_free(std::exchange(renderer, nullptr));
}

void MpvEngine::renderVideo(int frameBuffer)
{
    if (!renderer)
        return;
    // The 0 leaves the buffer's internal format unspecified.
    mpv_opengl_fbo target = { frameBuffer, surface.width(), surface.height(), 0 };
    mpv_render_param params[] = { { MPV_RENDER_PARAM_OPENGL_FBO, &target }, {} };
    mpv_render_context_render(renderer, params);
}

void MpvEngine::snapshot(std::function<void(const QImage &)> done)
{
    // Asked for each time: libmpv hands out the change events of properties after all others, so the
    // picture would overtake its own turn.
    command({ "expand-text", "${=video-params/rotate}" }, [this, done](const mpv_node &answer) {
        // Text that is not a number, as for a medium without video, counts as no rotation.
        const int rotation = answer.format == MPV_FORMAT_STRING ? QByteArray(answer.u.string).toInt() : 0;
        command({ "screenshot-raw", "video" }, [rotation, done](const mpv_node &result) {
            const mpv_node *pixels = member(result, "data");
            if (!pixels || pixels->format != MPV_FORMAT_BYTE_ARRAY)
                return done(QImage());
            // The fourth byte is undefined, and the frame is as it was decoded.
            const QImage frame(static_cast<const uchar *>(pixels->u.ba->data), number(result, "w"), number(result, "h"),
                number(result, "stride"), QImage::Format_RGB32);
            // The image only borrows libmpv's bytes, so it must be converted before the handler
            // returns. The three-byte format sheds the undefined byte, and the next one sets alpha
            // to opaque. With a rotation of 90, a frame of 1920x1080 comes out as 1080x1920.
            done(frame.convertToFormat(QImage::Format_RGB888)
                     .convertToFormat(QImage::Format_RGBA8888)
                     .transformed(QTransform().rotate(rotation)));
        });
    });
}

} // namespace

// The caller owns the engine. Null means that libmpv didn't start; the half-built engine has then
// been destroyed.
platform::MediaEngine *createMediaEngine()
{
    auto engine = std::make_unique<MpvEngine>();
    return engine->initialize() ? engine.release() : nullptr;
}
