#pragma once

#include "Platform/Files.h"
#include "Platform/Observed.h"

#include <QImage>
#include <QQuickItem>

class QAudioOutput;
class QMediaPlayer;
class QVideoSink;

// Plays a film or a sound. A film is drawn into the item, whole. What it takes to play is made with the first press, and it rests when
// the view that it stands in is scrolled away.
class Player : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QString file MEMBER file_ NOTIFY fileChanged)
    OBSERVED(bool, isPlaying)
    OBSERVED(double, position) // seconds
    OBSERVED(double, length)
    OBSERVED(bool, isMuted)
    OBSERVED(bool, hasPicture) // of the film; before it is played there is none
    OBSERVED(QString, trouble) // why it can't be played

public:
    explicit Player(QQuickItem *parent = nullptr);
    ~Player() override;
    Q_SIGNAL void fileChanged();

    // The file may have been made anew. Then it is played from its beginning.
    Q_INVOKABLE void look();
    Q_INVOKABLE void toggle();
    Q_INVOKABLE void pause();
    Q_INVOKABLE void seek(double seconds);
    Q_INVOKABLE void mute(bool isMuted);

protected:
    QSGNode *updatePaintNode(QSGNode *node, UpdatePaintNodeData *) override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;

private:
    void prepare();
    void close();
    void fail(const QString &reason);
    bool isInView() const;

    QString file_;
    std::optional<Files::Stamp> stamp_; // of the file that is played
    std::unique_ptr<QAudioOutput> sound_;
    std::unique_ptr<QVideoSink> screen_;
    std::unique_ptr<QMediaPlayer> player_;
    QImage frame_;
    bool isNew_ = false;
    bool isSecondTry_ = false;
};
