// Runtime: the program between its start and its end, with a record for each of its features.
//
// What can be done with it are free functions, each declared in the header of its feature.
#pragma once

#include <memory>

#include "app/core/extensions/extension.h"
#include "app/core/runtime/record.h"
#include "app/core/runtime/run-state.h"
#include "ui/display-layout/match-layout.h"
#include "ui/screens/screen-registry.h"

struct SDL_Renderer;
struct SDL_Window;
namespace zq::sim::match_runtime {
class Match;
}
namespace zq {
struct WorldView;
}
namespace zq::ui::hud {
struct KillBoard;
struct ResourcePanel;
struct SharedPlayerViews;
}  // namespace zq::ui::hud

namespace zq::app {

struct Options;
struct RendererHost;

// The records of the features, each in its feature's header.
struct AcceleratedOutput;
struct CampaignState;
struct ChatState;
struct CommandState;
struct DirectorState;
struct DrawJobs;
struct EffectSprites;
struct EndgameState;
struct EngineSettingsMatchState;
struct EngineSettingsMenuState;
struct EngineSettingsState;
struct FeatureDraws;
struct FrameClock;
struct FrontendHosts;
struct FrontendSession;
struct FrontendView;
struct FullPresentationState;
struct GameCursors;
struct HudLook;
struct HudPage;
struct HudPresentationState;
struct InterfaceText;
struct InterfaceTexts;
struct LanguageState;
struct LastPress;
struct LocalControlState;
struct MapPictureState;
struct MapUnits;
struct MatchCamera;
struct MatchClock;
struct MatchConsole;
struct MatchContent;
struct MatchFog;
struct MatchMenus;
struct MatchMessages;
struct MatchPictures;
struct MatchServices;
struct MatchSourceHosts;
struct MegamapState;
struct ModInstallState;
struct MusicHostState;
struct MetalViewState;
struct OptionsScreens;
struct OutputLayers;
struct PadState;
struct PlayerNotices;
struct PlayoutState;
struct PointerState;
struct PreferenceStore;
struct LoadingScreen;
struct PresentationScreens;
struct RadarState;
struct RenderRun;
struct SaveLoadState;
struct MatchModels;
struct SelectedMap;
struct SessionDisplay;
struct SideTable;
struct Sounds;
struct StageState;
struct TextHooks;
struct TouchState;
struct UnitInfoPanel;
struct UnitSounds;
struct UserFolderState;
struct VideoCaptureState;
struct ViewSettings;
struct WebLinkState;
struct WhiteboardState;

// Window and renderer. Borrowed ones belong to the start, which made them.
struct SdlObjects {
  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;
  bool borrowed = false;
  bool initialized = false;  // SDL was started for this run and is to be ended with it

  SdlObjects() = default;
  SdlObjects(const SdlObjects&) = delete;
  SdlObjects& operator=(const SdlObjects&) = delete;
  ~SdlObjects();
};

// Tells the extensions that the program goes, while all that they can know of still exists.
struct ExtensionRelease {
  Runtime& runtime;
  explicit ExtensionRelease(Runtime& owner) : runtime(owner) {}
  ExtensionRelease(const ExtensionRelease&) = delete;
  ExtensionRelease& operator=(const ExtensionRelease&) = delete;
  ~ExtensionRelease();
};

class Runtime {
 public:
  // Window, renderer and host may each be missing.
  Runtime(Options options_given, AssetStore& asset_store, const Extension& extensions, SDL_Window* window,
          SDL_Renderer* renderer, RendererHost* host);
  ~Runtime();
  Runtime(const Runtime&) = delete;
  Runtime& operator=(const Runtime&) = delete;

  // Plays until the player quits, or does what the options ask for; returns the program's exit code.
  int run();

  // Members are destroyed from the last to the first, and features rely on that order.

  // The front end's registry and texts.
  ScreenRegistry screens;
  Record<InterfaceText> interface_text;

  // What the run was given. The options stand apart, so that a new one rebuilds only those who read them.
  const std::unique_ptr<Options> given_options;
  Options& options = *given_options;
  AssetStore& assets;
  Extension extension;
  RunState state;

  // Front end.
  Record<PreferenceStore> preferences;
  Record<FrontendSession> frontend;
  Record<FrontendHosts> frontend_hosts;
  Record<MatchSourceHosts> match_source_hosts;
  Record<OptionsScreens> options_screens;

  // Sound, window, and the services of a match.
  Record<UnitSounds> unit_sounds;
  SdlObjects sdl;
  Record<Sounds> sounds;
  Record<MatchServices> services;

  // The match and what it is played with.
  std::unique_ptr<sim::match_runtime::Match> match;
  Record<WorldView> view;  // as long as the match
  Record<LocalControlState> local_control;
  Record<SelectedMap> selected_map;
  Record<SideTable> sides;
  Record<MatchContent> content;
  Record<MapUnits> map_units;
  Record<CampaignState> campaign;

  // The open screen and the view of a match.
  Record<FrontendView> screen_view;
  Record<MatchCamera> camera;
  Record<PointerState> pointer;
  Record<LastPress> last_press;
  Record<GameCursors> cursors;
  Record<CommandState> command;
  Record<HudPage> hud_page;
  Record<HudLook> hud_look;
  Record<MatchMenus> menus;
  Record<ChatState> chat;
  Record<MatchMessages> messages;
  Record<ui::hud::KillBoard> kill_board;
  Record<ui::hud::ResourcePanel> resource_panel;
  Record<UnitInfoPanel> unit_info;
  Record<ui::hud::SharedPlayerViews> shared_cameras;
  Record<RadarState> radar;
  Record<MegamapState> megamap;
  Record<WhiteboardState> whiteboard;
  Record<ViewSettings> view_settings;
  Record<MatchConsole> console;
  Record<FeatureDraws> feature_draws;
  Record<EffectSprites> effect_sprites;
  Record<MatchModels> match_models;
  Record<MatchFog> fog;
  ui::display_layout::MatchLayout layout;
  Record<MatchPictures> pictures;
  Record<OutputLayers> layers;

  // Time.
  Record<FrameClock> frame_clock;
  Record<MatchClock> match_clock;
  Record<PlayoutState> playout;

  // Output.
  Record<DrawJobs> draw_jobs;
  Record<AcceleratedOutput> accelerated;
  Record<MetalViewState> metal_view;
  Record<VideoCaptureState> video_capture;
  Record<PresentationScreens> presentations;
  Record<LoadingScreen> loading;
  Record<MapPictureState> map_picture;
  Record<FullPresentationState> full_presentation;
  Record<HudPresentationState> hud_presentation;
  Record<MusicHostState> music;
  ExtensionRelease extension_release{*this};

  // Features.
  Record<SaveLoadState> save_load;
  Record<EndgameState> endgame;
  Record<DirectorState> director;
  Record<StageState> stage;
  Record<EngineSettingsState> settings;
  Record<LanguageState> language;
  Record<EngineSettingsMenuState> settings_menu_host;
  Record<UserFolderState> user_folder;
  Record<ModInstallState> mod_install;
  Record<EngineSettingsMatchState> settings_match_host;
  Record<RenderRun> render_run;
  Record<TouchState> touch;
  Record<PadState> pad;
  Record<SessionDisplay> session_display;
  Record<InterfaceTexts> interface_texts;
  Record<TextHooks> text_hooks;
  Record<WebLinkState> web_links;
  Record<PlayerNotices> player_notices;
};

}  // namespace zq::app
