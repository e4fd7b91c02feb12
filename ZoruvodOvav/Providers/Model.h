#pragma once

#include "Platform/Record.h"

// One model of one provider.
struct Model {
    Q_GADGET
    FIELD(QString, provider) // "anthropic", "openai", "google", "local", "pellar-cloud"
    FIELD(QString, id) // as the vendor names it
    FIELD(QString, name)
    FIELD(qint64, contextWindow) // tokens
    Q_PROPERTY(QString reference READ reference)
public:
    // How a model is kept and looked up: "anthropic/claude-opus-5-5".
    QString reference() const { return provider + '/' + id; }
    bool isLocal() const;
    bool isPlaceholder() const;
    bool isCloud() const { return provider == "pellar-cloud"; }
    bool operator==(const Model &) const = default;
};

inline size_t qHash(const Model &model, size_t seed = 0)
{
    return qHashMulti(seed, model.provider, model.id, model.name, model.contextWindow);
}

// The tokens of one reply. `input` holds all that was billed, `cachedInput` is the part of it that the vendor had cached.
struct Usage {
    qint64 input = 0;
    qint64 cachedInput = 0;
    qint64 output = 0;

    Usage operator+(const Usage &other) const { return {input + other.input, cachedInput + other.cachedInput, output + other.output}; }
    bool operator==(const Usage &) const = default;
};
