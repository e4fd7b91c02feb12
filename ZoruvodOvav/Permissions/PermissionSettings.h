#pragma once

#include "Platform/Names.h"
#include "Platform/Record.h"

#include <QStringList>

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

    const QStringList &rules(List list) const;
    const QStringList &builtInRules(List list) const;
    bool operator==(const PermissionSettings &) const = default;
};
template <>
inline constexpr auto namesOf<PermissionSettings::List> = std::array{"allow", "ask", "deny"};
