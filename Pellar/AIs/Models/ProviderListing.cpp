#include "AIs/Models/ProviderListing.h"

ProviderListing::ProviderListing(QObject *parent) : QObject(parent)
{
    connect(this, &ProviderListing::wantedChanged, this, &ProviderListing::update);
    connect(this, &ProviderListing::placed, this, [this] {
        if (!shelf_ || provider_.isEmpty())
            return;
        for (const auto signal : {&ModelShelf::listingsChanged, &ModelShelf::addedChanged})
            connect(shelf_, signal, this, &ProviderListing::update, Qt::UniqueConnection);
        update();
    });
}

void ProviderListing::update()
{
    const ModelShelf::Listing listing = shelf_->listing(provider_).value_or(ModelShelf::Listing());
    set_found(show(listing.models));
    set_failure(listing.failure);
    set_isListed(listing.state == ModelShelf::Listing::State::Listed);
}
