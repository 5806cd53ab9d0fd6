// What the renderer and its users count on in Direct3D 11, where our layer stands in for it.
#include <SDL3/SDL.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "direct3d11.h"
#include "platform/graphics/adapter-readers.h"
#include "platform/graphics/direct3d-adapters.h"

namespace {

using direct3d11::Ref;
using Four = std::array<float, 4>;

// Checks the Direct3D 11 calls, shader language and adapter queries against fixed expected
// answers. Each test gets a fresh software device with its immediate context. The shader cases
// compile an expression into a pixel shader, draw it over a picture of two by two float pixels and
// read one pixel back through a staging copy. Other tests record on a deferred context, whose work
// takes effect when the immediate context executes its list, or make calls that must fail and then
// ask whether the device still works.
class Direct3D : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(D3D11CreateDevice(nullptr, D3D_DRIVER_TYPE_WARP, nullptr, 0, nullptr, 0, D3D11_SDK_VERSION, device.put(),
                                nullptr, context.put()),
              S_OK);
  }

  // Float pixels keep negative values and those above 1 as they are, and one pixel has the size of
  // a Four. A staging texture gets read access from the processor and takes no binding, so callers
  // pass 0 with it.
  Ref<ID3D11Texture2D> texture(UINT binding, D3D11_USAGE usage = D3D11_USAGE_DEFAULT) {
    const D3D11_TEXTURE2D_DESC description{2,
                                           2,
                                           1,
                                           1,
                                           DXGI_FORMAT_R32G32B32A32_FLOAT,
                                           {1, 0},
                                           usage,
                                           binding,
                                           usage == D3D11_USAGE_STAGING ? D3D11_CPU_ACCESS_READ : 0,
                                           0};
    Ref<ID3D11Texture2D> made;
    EXPECT_EQ(device->CreateTexture2D(&description, nullptr, made.put()), S_OK);
    return made;
  }

  // The result of D3DCompile is not looked at: a failure shows as an empty blob, which callers
  // must test before use.
  static Ref<ID3DBlob> compile(const std::string& text, const char* entry, const char* profile,
                               std::string* log = nullptr) {
    Ref<ID3DBlob> code, errors;
    D3DCompile(text.data(), text.size(), "probe", nullptr, nullptr, entry, profile, 0, 0, code.put(), errors.put());
    if (log && errors) *log = static_cast<const char*>(errors->GetBufferPointer());
    return code;
  }

  // In the top right pixel of four. `m` holds 0 to 15 in the order of memory, `given` -5.5, 3, NaN and 0.
  Four value_of(const std::string& expression) {
    // Vertices 0, 1 and 2 land on (-1, -1), (3, -1) and (-1, 3), one triangle that covers the
    // whole viewport without a vertex buffer. The pixel input leaves out TEXCOORD0, so the stages
    // must be matched by semantic: matched by order, clip would read the 9 of skipped.
    const std::string text = R"(
      cbuffer Given : register(b0) { float4x4 m; float4 given; };
      Texture2D<float4> unbound : register(t5);
      SamplerState any_sampler : register(s3);
      struct Out { float4 position : SV_POSITION; float2 skipped : TEXCOORD0; float2 clip : TEXCOORD1; };
      struct In { float4 position : SV_POSITION; float2 clip : TEXCOORD1; };
      Out vertex(uint i : SV_VertexID) {
        Out o; o.skipped = 9; o.clip = float2(i == 1 ? 3 : -1, i == 2 ? 3 : -1); o.position = float4(o.clip, 0.25, 1);
        return o;
      }
      float4 pixel(In input) : SV_TARGET { return )" +
                             expression + "; }";
    std::string log;
    const auto vertex_code = compile(text, "vertex", "vs_5_0"), pixel_code = compile(text, "pixel", "ps_5_0", &log);
    if (!vertex_code || !pixel_code) throw std::runtime_error(log);
    Ref<ID3D11VertexShader> vertex;
    Ref<ID3D11PixelShader> pixel;
    device->CreateVertexShader(vertex_code->GetBufferPointer(), vertex_code->GetBufferSize(), nullptr, vertex.put());
    device->CreatePixelShader(pixel_code->GetBufferPointer(), pixel_code->GetBufferSize(), nullptr, pixel.put());

    // Twenty floats make 80 bytes, a multiple of 16 as a constant buffer needs: 64 for m and 16
    // for given.
    const float given[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, -5.5f, 3, NAN, 0};
    const D3D11_BUFFER_DESC description{sizeof given, D3D11_USAGE_IMMUTABLE, D3D11_BIND_CONSTANT_BUFFER, 0, 0, 0};
    const D3D11_SUBRESOURCE_DATA data{given, 0, 0};
    Ref<ID3D11Buffer> constants;
    device->CreateBuffer(&description, &data, constants.put());
    const auto target = texture(D3D11_BIND_RENDER_TARGET);
    Ref<ID3D11RenderTargetView> view;
    device->CreateRenderTargetView(target.get(), nullptr, view.put());
    const D3D11_VIEWPORT viewport{0, 0, 2, 2, 0, 1};
    context->OMSetRenderTargets(1, view.address(), nullptr);
    context->RSSetViewports(1, &viewport);
    context->IASetPrimitiveTopology(D3D11_PRIMITIVE_TOPOLOGY_TRIANGLELIST);
    context->VSSetShader(vertex.get(), nullptr, 0);
    context->PSSetShader(pixel.get(), nullptr, 0);
    context->PSSetConstantBuffers(0, 1, constants.address());
    context->Flush();  // what is bound lasts beyond it
    context->Draw(3, 0);

    // A texture of default usage cannot be mapped here, so the picture goes through a staging
    // copy; mapping without a flag waits until the copy is done.
    const auto staging = texture(0, D3D11_USAGE_STAGING);
    context->CopyResource(staging.get(), target.get());
    D3D11_MAPPED_SUBRESOURCE mapped{};
    if (FAILED(context->Map(staging.get(), 0, D3D11_MAP_READ, 0, &mapped))) throw std::runtime_error("no picture");
    // Index 1 is still in the first row, so the row pitch does not matter. The value is taken out
    // before Unmap ends the life of the pointer.
    const Four value = static_cast<const Four*>(mapped.pData)[1];
    context->Unmap(staging.get(), 0);
    return value;
  }

  Ref<ID3D11Device> device;
  Ref<ID3D11DeviceContext> context;
};

TEST_F(Direct3D, ShaderTextMeansWhatItMeansOnWindows) {
  // Matrices are filled by columns, so row 1 is 1, 5, 9, 13 and the last column 12 to 15. fmod
  // keeps the sign of -5.5 and gives -2.5; saturate turns NaN into 0, and max prefers the number
  // to NaN. An unbound texture reads as zeros. The pixel's centre is (1.5, 0.5), which is 0.5 and
  // 0.5 in clip space, where x grows by 1 a pixel and y falls by 1.
  const struct {
    const char* expression;
    Four value;
  } cases[] = {
      {"m[1]", {1, 5, 9, 13}},
      {"mul(m, float4(0, 0, 0, 1))", {12, 13, 14, 15}},
      {"float4(fmod(given.x, given.y), saturate(given.z), max(given.z, 2), isfinite(given.z))", {-2.5f, 0, 2, 0}},
      {"unbound.Sample(any_sampler, input.clip) + 1", {1, 1, 1, 1}},
      {"input.position", {1.5f, 0.5f, 0.25f, 1}},
      {"float4(input.clip, ddx(input.clip.x), ddy(input.clip.y))", {0.5f, 0.5f, 1, -1}},
  };
  for (const auto& c : cases)
    EXPECT_THAT(value_of(c.expression), testing::Pointwise(testing::FloatEq(), c.value)) << c.expression;
}

TEST_F(Direct3D, ACompilerErrorNamesItsPlace) {
  std::string log;
  EXPECT_FALSE(compile("float4 pixel() : SV_TARGET {\nreturn oops; }", "pixel", "ps_5_0", &log));
  // The place is made of the source name given to D3DCompile and the line, which is 2 because of
  // the line break before return.
  EXPECT_THAT(log, testing::HasSubstr("probe:2: 'oops'"));
  EXPECT_FALSE(compile("float4 pixel() : SV_TARGET { return 1; }", "absent", "ps_5_0"));
}

// A recorded copy already counts as pending work on the staging texture. A Map that may not wait
// reports this, and one that would wait is refused, since the list can only be run by this same
// thread. Once the list has run, the cleared colour is there.
TEST_F(Direct3D, ACopyIsStillDrawingUntilItsListHasRun) {
  const auto target = texture(D3D11_BIND_RENDER_TARGET), staging = texture(0, D3D11_USAGE_STAGING);
  Ref<ID3D11RenderTargetView> view;
  device->CreateRenderTargetView(target.get(), nullptr, view.put());
  Ref<ID3D11DeviceContext> deferred;
  device->CreateDeferredContext(0, deferred.put());
  const Four color{1, 2, 3, 4};
  deferred->ClearRenderTargetView(view.get(), color.data());
  deferred->CopyResource(staging.get(), target.get());
  view.reset();  // the list keeps what it needs
  Ref<ID3D11CommandList> list;
  ASSERT_EQ(deferred->FinishCommandList(FALSE, list.put()), S_OK);

  D3D11_MAPPED_SUBRESOURCE mapped{};
  EXPECT_EQ(context->Map(staging.get(), 0, D3D11_MAP_READ, D3D11_MAP_FLAG_DO_NOT_WAIT, &mapped),
            DXGI_ERROR_WAS_STILL_DRAWING);
  EXPECT_EQ(context->Map(staging.get(), 0, D3D11_MAP_READ, 0, &mapped), DXGI_ERROR_INVALID_CALL)
      << "it would wait for ever";
  context->ExecuteCommandList(list.get(), TRUE);
  ASSERT_EQ(context->Map(staging.get(), 0, D3D11_MAP_READ, 0, &mapped), S_OK);
  EXPECT_EQ(*static_cast<const Four*>(mapped.pData), color);
}

TEST_F(Direct3D, WrongCallsAreRefusedAndBreakNothing) {
  Ref<ID3D11RenderTargetView> view;
  EXPECT_EQ(device->CreateRenderTargetView(texture(D3D11_BIND_SHADER_RESOURCE).get(), nullptr, view.put()),
            E_INVALIDARG);
  // A width of 1048576 is far beyond the 16384 that Direct3D 11 allows.
  const D3D11_TEXTURE2D_DESC huge{
      1 << 20, 1, 1, 1, DXGI_FORMAT_R8_UNORM, {1, 0}, D3D11_USAGE_DEFAULT, D3D11_BIND_SHADER_RESOURCE, 0, 0};
  Ref<ID3D11Texture2D> made;
  EXPECT_EQ(device->CreateTexture2D(&huge, nullptr, made.put()), E_INVALIDARG);

  Ref<ID3D11DeviceContext> deferred;
  device->CreateDeferredContext(0, deferred.put());
  Ref<ID3D11CommandList> list;
  // Draw calls return nothing, so the mistake comes out when the list is finished. The failed
  // finish also drops what was recorded, and the next one succeeds with an empty list.
  deferred->DrawIndexed(3, 0, 0);  // without indices
  EXPECT_EQ(deferred->FinishCommandList(FALSE, list.put()), E_INVALIDARG);
  EXPECT_EQ(deferred->FinishCommandList(FALSE, list.put()), S_OK);
  EXPECT_EQ(device->GetDeviceRemovedReason(), S_OK);
}

TEST_F(Direct3D, TheAdapterOfADeviceIsInTheListAndMakesAnother) {
  Ref<IDXGIAdapter> own, listed;
  ASSERT_EQ(direct3d11::query<IDXGIDevice>(device.get())->GetAdapter(own.put()), S_OK);
  Ref<IDXGIFactory> factory;
  ASSERT_EQ(own->GetParent(__uuidof(IDXGIFactory), factory.put_void()), S_OK);
  DXGI_ADAPTER_DESC wanted{}, found{};
  own->GetDesc(&wanted);
  // Adapters are matched by the low part of their LUID. If the own adapter is not listed,
  // EnumAdapters fails at the end of the list and the assertion leaves the test.
  for (UINT i = 0; found.AdapterLuid.LowPart != wanted.AdapterLuid.LowPart; ++i) {
    ASSERT_EQ(factory->EnumAdapters(i, listed.put()), S_OK);
    listed->GetDesc(&found);
  }
  Ref<ID3D11Device> second;
  const auto create = [&](D3D_DRIVER_TYPE type) {
    return D3D11CreateDevice(listed.get(), type, nullptr, 0, nullptr, 0, D3D11_SDK_VERSION, second.put(), nullptr,
                             nullptr);
  };
  // A call that names an adapter must leave the driver type unknown.
  EXPECT_EQ(create(D3D_DRIVER_TYPE_HARDWARE), E_INVALIDARG);
  EXPECT_EQ(create(D3D_DRIVER_TYPE_UNKNOWN), S_OK);
}

TEST_F(Direct3D, TheProbeReadsTheAdapterBehindSdlsRenderer) {
  namespace probe = zq::platform::render_probe;
  // Must precede SDL_Init, which chooses the video driver; the dummy one needs no display.
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO));
  SDL_Window* window = SDL_CreateWindow("probe", 4, 4, 0);
  SDL_Renderer* renderer = SDL_CreateRenderer(window, "software");
  probe::AdapterFacts facts{.renderer = "direct3d11", .adapter = "untouched"};
  EXPECT_FALSE(probe::readers::read_direct3d_adapter(renderer, facts));
  EXPECT_EQ(facts.adapter, "untouched");
  // The software renderer has no such property of its own, so the first reading fails and leaves
  // the facts alone. With the fixture's device put there, the probe has an adapter to read.
  SDL_SetPointerProperty(SDL_GetRendererProperties(renderer), "SDL.renderer.d3d11.device", device.get());
  EXPECT_TRUE(probe::readers::read_direct3d_adapter(renderer, facts));
  EXPECT_THAT(facts.adapter, testing::HasSubstr("llvmpipe"));
  EXPECT_TRUE(facts.reported_software);
  EXPECT_NE(facts.vendor_id, 0u);
  SDL_DestroyRenderer(renderer);
  SDL_DestroyWindow(window);
  SDL_Quit();

  // There is no closing zero, so the reader must stop at the array's size. 0xd83d and 0xde00 pair
  // up to U+1F600, while the lone 0xd800 at the end becomes U+FFFD.
  const WCHAR unended[] = {0xe9, 0xd83d, 0xde00, 0xd800};
  EXPECT_EQ(probe::readers::utf8_from_wide(unended), "\u00e9\U0001F600\uFFFD");
}

}  // namespace
