#pragma once

#include "Library/Bundles/BundleReader.h"
#include "Library/Bundles/KnowledgeLibrary.h"
#include "Library/Plugins/PluginRoster.h"

// The tools page of one window: what is listed there, and what is open.
class Toolbox : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")

public:
    enum Page { Plugins, Knowledge };
    Q_ENUM(Page)

private:
    Q_PROPERTY(PluginRoster *plugins READ plugins CONSTANT)
    Q_PROPERTY(KnowledgeLibrary *knowledge READ knowledge CONSTANT)
    SETTABLE(Page, page)
    SETTABLE(PluginKind::Value, kind)
    OPTIONAL_OBSERVED(PluginItem, plugin) // the chosen one of this kind
    Q_PROPERTY(BundleReader *bundle READ bundle NOTIFY bundleChanged) // null while none is open

public:
    explicit Toolbox(const Workspace &workspace);

    PluginRoster *plugins() const { return plugins_.get(); }
    KnowledgeLibrary *knowledge() const { return knowledge_.get(); }
    BundleReader *bundle() const { return bundle_.get(); }
    Q_SIGNAL void bundleChanged();

    // Choose one of this kind, or let go of the one that is chosen. Each kind keeps its own choice.
    Q_INVOKABLE void choose(const QString &name); // an empty name: none
    Q_INVOKABLE void toggle(const QString &name) { choose(plugin() && plugin()->name == name ? QString() : name); }

    // One that is open already stays as it is.
    Q_INVOKABLE void open(const ListedBundle &listed);
    Q_INVOKABLE void toggleBundle(const ListedBundle &listed); // closes it when it is open
    Q_INVOKABLE void closeBundle();

    // Turn to the page of something that was named elsewhere, as soon as it was looked up.
    void showSkill(const QString &name);
    void showBundle(const QString &key);

private:
    void settle();

    const Workspace workspace_;
    const std::shared_ptr<PluginRoster> plugins_;
    const std::shared_ptr<KnowledgeLibrary> knowledge_;
    QMap<PluginKind::Value, QString> chosen_; // names
    std::unique_ptr<BundleReader> bundle_;
    Errand finding_; // a bundle that was named elsewhere
};
