#pragma once

#include "Records/Workspace.h"

#include <QHash>
#include <QQmlEngine>
#include <memory>

// The one model of its kind for a workspace, as long as anybody shows it: all windows follow the same one.
//   const std::shared_ptr<AgentRoster> agents = ofWorkspace<AgentRoster>(workspace);
template <class Model>
std::shared_ptr<Model> ofWorkspace(const Workspace &workspace)
{
    static QHash<QString, std::weak_ptr<Model>> models; // by the workspace's folder
    std::weak_ptr<Model> &known = models[workspace.folder];
    std::shared_ptr<Model> model = known.lock();
    if (!model) {
        known = model = std::make_shared<Model>(workspace);
        QQmlEngine::setObjectOwnership(model.get(), QQmlEngine::CppOwnership); // whichever way a view gets hold of it
    }
    return model;
}
