#include "Made/Sites.h"

#include "Creations/SitePorts.h"
#include "Kit/Links.h"
#include "Made/ArtifactSearch.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/RunningWork.h"
#include "Platform/Text.h"
#include "Platform/Trouble.h"

QString Sites::address(const Service &service)
{
    return Services::local(service).toString();
}

QString Site::address() const
{
    return service ? Sites::address(*service) : QString();
}

QString Sites::place(const Service &service)
{
    const auto shortened = [](const QString &address) { return address.section('/', 2, 2); };
    return service.onNetwork ? shortened(service.address) + " · on the network" : shortened(address(service));
}

QString Site::place() const
{
    return service ? Sites::place(*service) : QString();
}

static QString kindOf(const Blueprint &blueprint)
{
    static const QMap<QString, QString> kinds{{"website", "Website"}, {"webapp", "Web App"}, {"game", "Game"}};
    return kinds.value(blueprint.name, blueprint.run.isEmpty() ? "Website" : "Web App");
}

QList<Site> Sites::gather()
{
    static const QStringList notSites{"brand", "presentation", "motion"}; // though a browser could show them
    QList<Site> sites;
    QMap<QString, std::optional<Blueprint>> blueprints;
    for (const auto &[creation, project] : ArtifactSearch::creations()) {
        if (notSites.contains(creation.blueprint))
            continue;
        if (!blueprints.contains(creation.blueprint))
            blueprints[creation.blueprint] = Blueprints::named(creation.blueprint);
        const std::optional<Blueprint> &blueprint = blueprints[creation.blueprint];
        if (blueprint && !(blueprint->serve.isEmpty() && blueprint->run.isEmpty()))
            sites.append({.id = creation.folder,
                .creation = creation,
                .kind = kindOf(*blueprint),
                .isProgram = !blueprint->run.isEmpty(),
                .project = project});
    }
    std::ranges::stable_sort(
        sites, std::greater(), [](const Site &site) { return std::pair(site.creation.created, site.creation.handle); });
    return sites;
}

void Sites::refresh()
{
    refresh_ = Errand([workspace = workspace_] { return Workspaces::within(workspace, [] { return gather(); }); },
        [this](std::future<QList<Site>> found) {
            show(found.get());
            set_isRead(true);
        });
}

// Handles are unique in one folder of creations alone: another project may have a site of the same name.
static bool serves(const Service &service, const Site &site)
{
    return service.name.compare(site.creation.handle, Qt::CaseInsensitive) == 0 && Files::isAtOrIn(service.folder, site.id);
}

// Why a program doesn't run any more that nobody stopped; empty for what runs.
static QString endOf(const Service &service)
{
    const std::optional<Program::State> state = Services::output(service);
    return state && state->ended ? *state->ended + Text::following("\n\n", Program::problems(state->output, 6000)) : QString();
}

void Sites::show(QList<Site> sites)
{
    QList<Service> running = Services::all();
    QList<std::pair<Service, QString>> ended; // which stay there, so that agents can read what they wrote
    running.removeIf([&](const Service &service) {
        const QString end = endOf(service);
        if (!end.isEmpty())
            ended.append({service, end});
        return !end.isEmpty();
    });
    QList<Service> others = running;
    for (Site &site : sites) {
        const auto service = std::ranges::find_if(running, [&](const Service &service) { return serves(service, site); });
        site.service = service == running.end() ? std::nullopt : std::optional(*service);
        site.isStarting = starting_.contains(site.id);
        if (site.service)
            trouble_.remove(site.id); // it may have been started elsewhere
        site.trouble = trouble_.value(site.id);
        for (const auto &[service, end] : ended)
            if (serves(service, site) && !site.isStarting && !site.service)
                site.trouble = end;
        others.removeIf([&](const Service &service) { return serves(service, site); });
    }
    rows_.show(sites);
    otherRows_.show(others);
    set_sites(sites);
    set_others(others);
    set_servesMore(std::ranges::any_of(others, [&](const Service &service) { return Files::isAtOrIn(service.folder, workspace_.folder); }));
    set_serversRunning(running.size());
}

std::optional<Site> Sites::find(const QString &id) const
{
    const auto found = std::ranges::find(sites(), id, &Site::id);
    return found == sites().end() ? std::nullopt : std::optional(*found);
}

QVariant Sites::site(const QString &id) const
{
    const std::optional<Site> found = find(id);
    return found ? QVariant::fromValue(*found) : QVariant();
}

void Sites::start(const QString &id, const std::function<void()> &then)
{
    const std::optional<Site> site = find(id);
    if (!site || starting_.contains(id))
        return;
    starting_.insert(id);
    trouble_.remove(id);
    noteRunning();
    const auto serve = [site = *site, workspace = workspace_] {
        Workspaces::within(workspace, [&] {
            const Blueprint blueprint = Blueprints::named(site.creation.blueprint).value_or(Blueprint());
            RunningWork::run(site.creation.folder, [&] {
                return site.isProgram ? Services::program(site.creation, blueprint) : Services::preview(site.creation, blueprint, false);
            });
        });
    };
    // It goes on when nobody shows the sites any more.
    errands_.start(serve, [self = shared_from_this(), id = site->id, then](std::future<void> started) {
        self->starting_.remove(id);
        try {
            started.get();
        } catch (const Failure &failure) {
            self->trouble_[id] = failure.message();
        } catch (const Cancelled &) {
            // Its folder is being deleted.
        }
        self->noteRunning();
        then();
    });
}

void Sites::stop(const QString &id)
{
    if (const std::optional<Site> site = find(id))
        Services::stop(site->creation.handle, site->id);
    noteRunning();
}

void Sites::stopOther(const Service &service)
{
    Services::stop(service.name, service.folder);
    noteRunning();
}

void Sites::follow(const QString &link)
{
    const QUrl address(link);
    if (address.scheme() != "http" || address.host() != "localhost")
        return Links::open(link);
    struct Found {
        QList<Site> sites;
        QString id; // of the creation that had the port
        int port = 0;
    };
    const auto look = [port = address.port(80), workspace = workspace_] {
        return Workspaces::within(workspace, [&] {
            Found found{.sites = gather(), .port = port};
            const QString folder = SitePorts::folderAt(port);
            for (const auto &[creation, project] : ArtifactSearch::creations()) {
                if (!Files::isAtOrIn(folder, creation.folder))
                    continue;
                found.id = creation.folder;
                if (std::ranges::find(found.sites, found.id, &Site::id) == found.sites.end()) // slides, for example
                    troubleWith([&] { found.port = Services::pageOf(folder, creation).port(); });
            }
            return found;
        });
    };
    errands_.start(look, [self = shared_from_this(), address](std::future<Found> looked) {
        const Found found = looked.get();
        self->show(found.sites);
        const auto open = [self, address, found] {
            const std::optional<Site> site = self->find(found.id);
            QUrl now = address;
            now.setPort(site && site->isRunning() ? QUrl(site->address()).port() : found.port); // another program may have its own
            Links::open(now.toString());
        };
        const std::optional<Site> site = self->find(found.id);
        if (site && !site->isRunning())
            self->start(found.id, open);
        else
            open();
    });
}

void Sites::browse(const QString &id)
{
    const auto open = [this, id] {
        const std::optional<Site> site = find(id);
        if (site && !site->address().isEmpty())
            Links::open(site->address());
    };
    const std::optional<Site> site = find(id);
    if (site && !site->isRunning())
        start(id, open);
    else
        open();
}
