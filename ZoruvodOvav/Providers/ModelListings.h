#pragma once

#include "Platform/Failure.h"
#include "Providers/ListedModel.h"
#include "Web/HTTPSession.h"

// Why a vendor didn't list its models. Only a refused key is a bad one; after any other failure it may well be good.
class ListingFailure : public Failure {
public:
    explicit ListingFailure(const QString &message, bool refusedKey = false) : Failure(message), refusedKey_(refusedKey) { }
    bool refusedKey() const { return refusedKey_; }

private:
    bool refusedKey_;
};

// The models that a vendor's key can use. Both wait for the vendor and fail with a `ListingFailure`; without a session they open
// one of their own.
namespace ModelListings {

// Whose models can be listed.
inline const QStringList providers{"openai", "anthropic", "google", "xai"};

QList<ListedModel> models(const QString &provider, const QString &apiKey, HTTPSession *session = nullptr);

// Returns when the vendor accepts the key.
void check(const QString &provider, const QString &apiKey, HTTPSession *session = nullptr);

}
