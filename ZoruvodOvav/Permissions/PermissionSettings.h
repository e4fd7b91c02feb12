#pragma once

#include "Platform/Names.h"
#include "Platform/Record.h"
#include "Records/Workspace.h"

enum class PermissionMode { Ask, DontAsk, Bypass };
template <>
inline constexpr auto namesOf<PermissionMode> = std::array{"ask", "dontAsk", "bypass"};

// A workspace's own permission settings, as people edit them, and what is built in.
struct PermissionSettings {
    enum class List { Allow, Ask, Deny };
    struct BuiltIn {
        QStringList allow;
        QStringList ask;
        QStringList askFirst;
        QStringList deny;
        bool operator==(const BuiltIn &) const = default;
    };

    PermissionMode mode = PermissionMode::Ask;
    QStringList allow;
    QStringList ask;
    QStringList deny;
    QStringList folders; // extra work folders, as written in the file
    QString ownFolder;
    BuiltIn builtIn;

    static PermissionSettings of(const Workspace &workspace);
    const QStringList &rules(List list) const;
    const QStringList &builtInRules(List list) const;
    bool operator==(const PermissionSettings &) const = default;

    // A change holds for the sessions that begin after it.
    static void setMode(PermissionMode mode, const Workspace &workspace);
    static void addRule(const QString &rule, List list, const Workspace &workspace);
    static void removeRule(const QString &rule, List list, const Workspace &workspace);
    static void addFolder(const QString &folder, const Workspace &workspace);
    static void removeFolder(const QString &folder, const Workspace &workspace);
};
template <>
inline constexpr auto namesOf<PermissionSettings::List> = std::array{"allow", "ask", "deny"};
