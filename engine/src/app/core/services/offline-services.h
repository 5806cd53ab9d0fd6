// Offline services: what the program does for a match on this machine: effects, and units that speak.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "audio/announcements.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/match-runtime/match-inputs.h"

namespace zq::app {

class Runtime;

class NativeOfflineServices final : public sim::match_runtime::OfflineServices {
 public:
  using Slot = sim::unit_spawn::Slot;
  using PlotPair = sim::spatial_state::PlotPair;

  // What scripts show. All throw while there are no effects to hand it to.
  void emit_sfx(Slot& slot, u32 piece, i32 kind) override { bound_effects().emit_sfx(slot, piece, kind); }
  void explode_piece(Slot& slot, u32 piece, i32 flags) override { bound_effects().explode_piece(slot, piece, flags); }
  void attach_unit(Slot& slot, i32 unit, i32 piece, i32 mode) override {
    bound_effects().attach_unit(slot, unit, piece, mode);
  }
  void drop_unit(Slot& slot, i32 unit) override { bound_effects().drop_unit(slot, unit); }

  // Units that speak.
  void command_sound(Slot& slot, data::UnitAnnouncementCategory) override;
  void activation_sound(Slot& slot, sim::unit_activation::Sound sound) override;
  // No category does nothing. Throws for a unit that no catalogue is bound for.
  void enqueue_announcement(Slot& slot, data::UnitAnnouncementCategory, std::optional<std::string_view> text = {});
  // What is ready to be heard and shown; once a frame.
  std::vector<audio::game_audio::UnitAnnouncement> pump_announcements();
  // `names`: of each type, that of its definition.
  void bind_announcements(const audio::game_audio::UnitSoundCatalog& catalog, sim::match_runtime::Match& match,
                          std::vector<std::string> names,
                          const audio::game_audio::AnnouncementPresentationGates& gates);
  void forget_announcements();  // that nobody has heard yet
  void forget_match() { match_ = nullptr; }

  // The program looks at what it draws, not at what the match tells of it.
  void attachment_notification(Slot&, u32) override {}
  void refresh_selected_unit(Slot&) override {}
  void refresh_plot_height_range(PlotPair, PlotPair) override {}
  void notify_footprint_changed(PlotPair, PlotPair) override {}
  void notify_object_footprint_removed(sim::spatial_state::Unit&, u32) override {}

  sim::match_runtime::Effects* effects = nullptr;
  audio::game_audio::AnnouncementPresentationGates gates;  // what the player wants to hear and read of units

  struct ViewTest {
    void* user = nullptr;
    bool (*in_view)(void* user, u16 unit) = nullptr;
  } view_test;
  struct Observer {
    void* user = nullptr;
    void (*announced)(void* user, u8 player, const audio::game_audio::AnnouncementRequest& request) = nullptr;
  } observer;

 private:
  sim::match_runtime::Effects& bound_effects() const;
  u16 next_random();

  const audio::game_audio::UnitSoundCatalog* catalog_ = nullptr;
  sim::match_runtime::Match* match_ = nullptr;
  std::vector<std::string> names_;  // by type
  audio::game_audio::AnnouncementQueue queue_;
  std::vector<audio::game_audio::UnitAnnouncement> ready_;
  u32 random_ = 1;  // chooses among phrases only
};

// Numbers the effects of a match for whoever shows them close up.
class NativeEffectBoundary final : public sim::unit_effects::Sink {
 public:
  void bind(const World* world) {
    world_ = world;
    count_ = 0;
  }
  void effect(const sim::unit_effects::Event& event) override;

  struct Observer {
    void* user = nullptr;
    void (*shown)(void* user, const sim::unit_effects::Event& event, u32 tick, u64 number) = nullptr;
  } observer;

 private:
  const World* world_ = nullptr;
  u64 count_ = 0;
};

struct MatchServices {
  NativeOfflineServices offline;
  NativeEffectBoundary boundary;
  sim::unit_effects::OfflineEffects effects{boundary};
};

MatchServices& match_services(Runtime&);

}  // namespace zq::app
