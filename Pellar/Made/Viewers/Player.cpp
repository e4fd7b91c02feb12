#include "Made/Viewers/Player.h"

#include <QAudioOutput>
#include <QFileInfo>
#include <QMediaPlayer>
#include <QQuickWindow>
#include <QSGImageNode>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

Player::Player(QQuickItem *parent) : QQuickItem(parent)
{
    setFlag(ItemHasContents);
    connect(this, &Player::fileChanged, this, [this] {
        isSecondTry_ = false;
        close();
    });
}

Player::~Player() = default;

void Player::close()
{
    player_.reset();
    frame_ = {};
    set_hasPicture(false);
    set_isPlaying(false);
    set_position(0);
    set_length(0);
    set_trouble({});
    update();
}

// A file that is called a film may be a list of addresses on the web, and playing it would fetch them. What reads such lists is told to
// stay out of it when the media library starts, which is with the first player.
static bool startOffline()
{
    constexpr const char *ranks = "GST_PLUGIN_FEATURE_RANK";
    const QByteArray before = qgetenv(ranks);
    qputenv(ranks, before + ",hlsdemux:NONE,hlsdemux2:NONE,dashdemux:NONE,dashdemux2:NONE,mssdemux:NONE,mssdemux2:NONE,sdpdemux:NONE");
    const QMediaPlayer first;
    return before.isEmpty() ? qunsetenv(ranks) : qputenv(ranks, before); // other programs play what they like
}

void Player::prepare()
{
    if (player_)
        return;
    [[maybe_unused]] static const bool isOffline = startOffline();
    sound_ = std::make_unique<QAudioOutput>();
    screen_ = std::make_unique<QVideoSink>();
    player_ = std::make_unique<QMediaPlayer>();
    sound_->setMuted(isMuted());
    player_->setAudioOutput(sound_.get());
    player_->setVideoSink(screen_.get());
    // A frame is only there for as long as the thread that plays gives it away. That thread ends with the player.
    const auto take = [this](const QVideoFrame &frame) {
        const QImage image = frame.toImage(); // the toolkit's own screen draws nothing without a graphics card
        const auto show = [this, image] {
            if (!player_)
                return;
            frame_ = image;
            isNew_ = true;
            set_hasPicture(true);
            update();
        };
        if (!image.isNull())
            QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
    };
    connect(screen_.get(), &QVideoSink::videoFrameChanged, this, take, Qt::DirectConnection);
    connect(player_.get(), &QMediaPlayer::positionChanged, this, [this](qint64 at) {
        set_position(at / 1000.0);
        if (!isInView())
            pause();
    });
    connect(player_.get(), &QMediaPlayer::durationChanged, this, [this](qint64 length) { set_length(length / 1000.0); });
    connect(player_.get(), &QMediaPlayer::playbackStateChanged, this,
        [this](QMediaPlayer::PlaybackState state) { set_isPlaying(state == QMediaPlayer::PlayingState); });
    connect(player_.get(), &QMediaPlayer::errorOccurred, this, [this](QMediaPlayer::Error, const QString &reason) { fail(reason); });
    stamp_ = Files::stamp(file_);
    player_->setSource(QUrl::fromLocalFile(file_));
}

// On a busy computer a film that is in order may fail to start once.
void Player::fail(const QString &reason)
{
    if (!isPlaying() || std::exchange(isSecondTry_, true)) {
        set_isPlaying(false);
        set_trouble(!QFileInfo::exists(file_) ? "It isn't there any more."
                : reason.isEmpty()            ? "It couldn't be played."
                                              : "It couldn't be played: " + reason);
        return;
    }
    const auto tryAgain = [this] {
        close();
        toggle();
    };
    QMetaObject::invokeMethod(this, tryAgain, Qt::QueuedConnection);
}

bool Player::isInView() const
{
    if (!parentItem())
        return true;
    QRectF shown = parentItem()->mapRectToScene(parentItem()->boundingRect());
    for (const QQuickItem *item = parentItem()->parentItem(); item; item = item->parentItem())
        if (item->clip())
            shown &= item->mapRectToScene(item->boundingRect());
    return !shown.isEmpty();
}

void Player::look()
{
    if (player_ && !isPlaying() && Files::stamp(file_) != stamp_)
        close();
}

void Player::toggle()
{
    look();
    if (!trouble().isEmpty())
        close();
    prepare();
    isPlaying() ? player_->pause() : player_->play();
}

void Player::pause()
{
    if (isPlaying())
        player_->pause();
}

void Player::seek(double seconds)
{
    prepare();
    player_->setPosition(qint64(seconds * 1000));
}

void Player::mute(bool isMuted)
{
    set_isMuted(isMuted);
    if (sound_)
        sound_->setMuted(isMuted);
}

void Player::itemChange(ItemChange change, const ItemChangeData &data)
{
    QQuickItem::itemChange(change, data);
    if (change == ItemVisibleHasChanged && !data.boolValue)
        pause();
    if (change == ItemSceneChange && data.window)
        connect(data.window, &QWindow::visibleChanged, this, &Player::pause); // a closed window is only hidden
}

QSGNode *Player::updatePaintNode(QSGNode *old, UpdatePaintNodeData *)
{
    auto *node = static_cast<QSGImageNode *>(old);
    if (frame_.isNull() || width() <= 0 || height() <= 0) {
        delete node;
        isNew_ = true;
        return nullptr;
    }
    if (!node) {
        node = window()->createImageNode();
        node->setOwnsTexture(true);
        node->setFiltering(QSGTexture::Linear);
        isNew_ = true;
    }
    if (std::exchange(isNew_, false))
        node->setTexture(window()->createTextureFromImage(frame_, QQuickWindow::TextureIsOpaque));
    QRectF place({}, QSizeF(frame_.size()).scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(boundingRect().center());
    node->setRect(place);
    return node;
}
