#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Records/Workspace.h"

#include <memory>
#include <variant>

enum class PermissionMode { Ask, DontAsk, Bypass };
template <>
inline constexpr auto namesOf<PermissionMode> = std::array{"ask", "dontAsk", "bypass"};

// Whether a call may run.
struct PermissionDecision {
    struct Allow { };
    struct Ask {
        QStringList rules; // what an "always" would add
    };
    struct Deny {
        QString reason; // one sentence for the agent
    };
    std::variant<Deny, Ask, Allow> decision;
};

// A workspace's permission rules as loaded for one session. May be used from any thread.
class Permissions {
public:
    struct Rules {
        PermissionMode mode = PermissionMode::Ask;
        QStringList allow;
        QStringList ask;
        QStringList askFirst;
        QStringList deny;
        QStringList userOnly;
        QStringList deletes;
        QStringList folders; // extra work folders, resolved
        bool canAsk = false; // somebody can answer questions in this session
        std::optional<QString> savesTo;
        std::optional<WorkspaceFence> fence;
    };

    explicit Permissions(Rules rules);
    static std::shared_ptr<Permissions> load(
        std::optional<PermissionMode> mode, bool canAsk, const Workspace &workspace = Workspaces::current());

    PermissionMode mode() const { return rules_.mode; }
    bool canAsk() const { return rules_.canAsk; }
    const std::optional<WorkspaceFence> &fence() const { return rules_.fence; }
    QStringList folders() const { return rules_.folders; }
    QStringList workFolders() const;
    QStringList keptPaths() const;

    // `adding` allows beside the workspace's own rules; `askAnyway` asks even where rules allow; `lettingGo` holds the texts of
    // actions that ask-first rules pass over; `atHome` says that the request is plain work on home ground.
    PermissionDecision decide(const PermissionRequest &request, const QStringList &adding = {}, bool askAnyway = false,
        const QSet<QString> &lettingGo = {}, bool atHome = false) const;
    static bool covers(const QStringList &rules, const PermissionRequest &request);
    bool denies(const QString &tool, const QString &text) const;
    QSet<QString> keptBack(const QStringList &paths, const QString &tool) const;
    bool isUserOnly(const PermissionRequest &request, const QString &folder) const;
    void remember(const QStringList &rules); // in memory and in the workspace's file
    static QStringList suggestedRules(const PermissionRequest &request);

private:
    mutable std::mutex mutex_; // guards rules_.allow, the only list that grows
    Rules rules_;
};
