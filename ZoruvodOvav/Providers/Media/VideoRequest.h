#pragma once

#include "Providers/Media/ImageRequest.h"

#include <QMap>

// A model that makes short clips.
struct VideoModel {
    QString provider{};
    QString id{};
    QString name{};
    QString use{}; // what it is good for, in one line for agents
    QMap<QString, double> rates{}; // dollars for a second, by resolution
    ModelQuality quality{};

    QString reference() const { return provider + '/' + id; }
    bool operator==(const VideoModel &) const = default;
};

struct VideoRequest {
    VideoModel model{};
    QString prompt{};
    int seconds = 0;
    QString resolution{}; // "720p"
    std::optional<QString> aspectRatio{}; // "16:9"
    std::optional<ImageInput> firstFrame{};
    std::optional<ImageInput> lastFrame{};
    QList<ImageInput> references{}; // people and things that stay the same
    QStringList voices{};

    // In dollars, as expected before it is made.
    double cost() const;
    bool operator==(const VideoRequest &) const = default;
};

struct VideoResult {
    QByteArray data{};
    double seconds = 0;
    std::optional<double> cost{}; // dollars, when the vendor says so
    bool operator==(const VideoResult &) const = default;
};

using VideoFailure = MediaFailure;

// The models that can make clips here.
namespace VideoModels {

const QList<VideoModel> &all();
// A clip in which people speak, or that keeps to given pictures, needs the fuller model.
const VideoModel &standard(bool speech);
// By its reference or its ID. Letter case doesn't count.
std::optional<VideoModel> named(const QString &name);

}
