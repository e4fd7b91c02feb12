#pragma once

#include "Formats/Media/ImageMarkup.h"
#include "MediaTools/Destination.h"
#include "MediaTools/InputPicture.h"
#include "Platform/Failure.h"
#include "Tools/ToolInput.h"

// What a call for a picture comes to: which model makes it, of what, and where it is saved. Making a plan changes nothing.
struct ImagePlan {
    ImageRequest request{}; // without its pictures, which are read when it is sent
    QList<InputPicture> pictures{};
    Destination file{};
    bool isEdit = false; // of the first picture
    QList<ImageMarkup::Mark> marks{}; // where to change it
    QString note{}; // how the model was chosen, for the agent; may be empty
    std::optional<ModelQuality> missing{}; // which the call asked for, and the user has no model of

    // Fails with the sentence that tells the agent what to ask for instead.
    static ImagePlan of(const ToolInput &input, const ToolContext &context, bool isEdit);

    PermissionRequest permission() const;
    // The known models that can make what some can't.
    static QList<AddedModel> capable();
};

// The chosen model can't make what is asked, and the user has added none that can.
class ImageLack : public Failure {
public:
    ImageLack(const QString &message, const QString &model, const QString &need, bool isDraft) :
        Failure(message), model(model), need(need), isDraft(isDraft)
    {
    }
    const QString model;
    const QString need; // "an SVG"
    const bool isDraft;
};
