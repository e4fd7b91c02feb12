#include "Made/MadeShown.h"

#include "Shared/Workspaces/OfWorkspace.h"

Artifacts *MadeShown::artifacts()
{
    if (!artifacts_) {
        artifacts_ = ofWorkspace<Artifacts>(workspace_);
        if (!artifacts_->isRead())
            artifacts_->refresh();
    }
    return artifacts_.get();
}

Sites *MadeShown::sites()
{
    if (!sites_)
        sites_ = ofWorkspace<Sites>(workspace_);
    return sites_.get();
}

void MadeShown::refresh()
{
    if (artifacts_)
        artifacts_->refresh();
}

void MadeShown::open(const Artifact &artifact)
{
    set_artifact(artifact);
    set_last(artifact);
}

void MadeShown::show(const MadeFile &file, const QString &tool)
{
    open(Artifact::of(file, tool, artifacts()->items()));
}
