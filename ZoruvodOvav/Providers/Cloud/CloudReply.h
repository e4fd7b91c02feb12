#pragma once

#include "Platform/Json.h"
#include "Platform/Names.h"
#include "Providers/Cloud/CloudFailure.h"

// An answer of the hosted service, read strictly: a text that isn't JSON, and a member that is missing or of another kind, throw
// `InvalidResponse`. What isn't an object has no members. They are named as code names them: "accountId" is also
// found when the service writes "account_id".
class CloudReply {
public:
    explicit CloudReply(const Json &object);
    explicit CloudReply(const QByteArray &text);

    bool has(const char *name) const { return members_.contains(name); }

    // Texts, whole numbers, booleans, values of an enumeration, further objects, and lists of them.
    template <class Value>
    Value get(const char *name) const
    {
        const std::optional<Value> value = find<Value>(name);
        return value ? *value : throw CloudFailure(CloudFailure::Reason::InvalidResponse);
    }

    // Nothing when it is missing or null.
    template <class Value>
    std::optional<Value> find(const char *name) const
    {
        const auto found = members_.find(name);
        return found == members_.end() || found->is_null() ? std::nullopt : std::optional(read(*found, static_cast<Value *>(nullptr)));
    }

private:
    static QString read(const Json &value, QString *);
    static qint64 read(const Json &value, qint64 *);
    static bool read(const Json &value, bool *);
    static CloudReply read(const Json &value, CloudReply *) { return CloudReply(value); }

    template <class Value>
    static QList<Value> read(const Json &value, QList<Value> *)
    {
        if (!value.is_array())
            throw CloudFailure(CloudFailure::Reason::InvalidResponse);
        QList<Value> items;
        for (const Json &item : value)
            items.append(read(item, static_cast<Value *>(nullptr)));
        return items;
    }

    template <class Value>
    requires std::is_enum_v<Value>
    static Value read(const Json &value, Value *)
    {
        const std::optional<Value> named = valueNamed<Value>(read(value, static_cast<QString *>(nullptr)));
        return named ? *named : throw CloudFailure(CloudFailure::Reason::InvalidResponse);
    }

    Json members_;
};
