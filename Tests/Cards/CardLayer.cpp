// A Vulkan layer that gives the software driver the troubles of graphics cards. CARD is a list of words:
//   blind    the first card cannot draw into windows
//   laptop   the first card is an integrated one, the second a discrete one
//   lost=N   the first device that is opened is lost when it is handed its Nth piece of work
#include <vulkan/vk_layer.h>
#include <vulkan/vulkan.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

namespace {

PFN_vkGetInstanceProcAddr nextInstance;
PFN_vkGetDeviceProcAddr nextDevice;
VkInstance instance;
VkDevice device;
std::vector<VkPhysicalDevice> cards;
std::atomic<int> devices = 0, submissions = 0;
std::atomic<bool> lost = false;

const char* Word(const char* word) {
  const char* const all = std::getenv("CARD");
  return all ? std::strstr(all, word) : nullptr;
}

// The functions that lie below this layer. They have to be asked for early: later the loader answers with the whole
// chain, this layer included.
PFN_vkGetPhysicalDeviceProperties nextProperties;
PFN_vkGetPhysicalDeviceSurfaceSupportKHR nextSurfaceSupport;
PFN_vkCreateDevice nextCreateDevice;
PFN_vkQueueSubmit2 nextSubmit;
PFN_vkWaitSemaphores nextWait;
PFN_vkQueuePresentKHR nextPresent;
PFN_vkDeviceWaitIdle nextWaitIdle;

template <class Function>
void Find(Function& function, const char* name) {
  function = reinterpret_cast<Function>(nextInstance(instance, name));
}
template <class Function>
void FindOfDevice(Function& function, const char* name) {
  function = reinterpret_cast<Function>(nextDevice(device, name));
}

template <class Link, class Info>
Link* FindLink(const Info* info, VkStructureType type) {
  auto* link = static_cast<Link*>(const_cast<void*>(info->pNext));
  while (link && !(link->sType == type && link->function == VK_LAYER_LINK_INFO))
    link = static_cast<Link*>(const_cast<void*>(link->pNext));
  return link;
}

VkResult CreateInstance(const VkInstanceCreateInfo* info, const VkAllocationCallbacks* allocator, VkInstance* out) {
  auto* const link = FindLink<VkLayerInstanceCreateInfo>(info, VK_STRUCTURE_TYPE_LOADER_INSTANCE_CREATE_INFO);
  nextInstance = link->u.pLayerInfo->pfnNextGetInstanceProcAddr;
  link->u.pLayerInfo = link->u.pLayerInfo->pNext;
  PFN_vkCreateInstance create;
  instance = nullptr;
  Find(create, "vkCreateInstance");
  const VkResult result = create(info, allocator, out);
  if (result != VK_SUCCESS) return result;
  instance = *out;
  Find(nextProperties, "vkGetPhysicalDeviceProperties");
  Find(nextSurfaceSupport, "vkGetPhysicalDeviceSurfaceSupportKHR");
  Find(nextCreateDevice, "vkCreateDevice");
  PFN_vkEnumeratePhysicalDevices enumerate;
  Find(enumerate, "vkEnumeratePhysicalDevices");
  std::uint32_t count = 0;
  enumerate(instance, &count, nullptr);
  cards.resize(count);
  return enumerate(instance, &count, cards.data());
}

VkResult CreateDevice(VkPhysicalDevice card, const VkDeviceCreateInfo* info, const VkAllocationCallbacks* allocator,
                      VkDevice* out) {
  auto* const link = FindLink<VkLayerDeviceCreateInfo>(info, VK_STRUCTURE_TYPE_LOADER_DEVICE_CREATE_INFO);
  nextDevice = link->u.pLayerInfo->pfnNextGetDeviceProcAddr;
  link->u.pLayerInfo = link->u.pLayerInfo->pNext;
  const VkResult result = nextCreateDevice(card, info, allocator, out);
  if (result != VK_SUCCESS) return result;
  device = *out;
  FindOfDevice(nextSubmit, "vkQueueSubmit2");
  FindOfDevice(nextWait, "vkWaitSemaphores");
  FindOfDevice(nextPresent, "vkQueuePresentKHR");
  FindOfDevice(nextWaitIdle, "vkDeviceWaitIdle");
  lost = false;
  ++devices;
  std::fprintf(stderr, "card %d\n", int(std::find(cards.begin(), cards.end(), card) - cards.begin()));
  return result;
}

void GetProperties(VkPhysicalDevice card, VkPhysicalDeviceProperties* out) {
  nextProperties(card, out);
  if (Word("laptop"))
    out->deviceType = card == cards[0] ? VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU : VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU;
}

VkResult GetSurfaceSupport(VkPhysicalDevice card, std::uint32_t family, VkSurfaceKHR surface, VkBool32* out) {
  const VkResult result = nextSurfaceSupport(card, family, surface, out);
  if (Word("blind") && card == cards[0]) *out = VK_FALSE;
  return result;
}

VkResult Submit(VkQueue queue, std::uint32_t count, const VkSubmitInfo2* work, VkFence fence) {
  const char* const limit = Word("lost=");
  if (limit && devices == 1 && !lost && ++submissions >= std::atoi(limit + std::strlen("lost="))) {
    nextWaitIdle(device);  // what it works with may go from now on
    lost = true;
  }
  return lost ? VK_ERROR_DEVICE_LOST : nextSubmit(queue, count, work, fence);
}

VkResult Wait(VkDevice of, const VkSemaphoreWaitInfo* info, std::uint64_t timeout) {
  return lost ? VK_ERROR_DEVICE_LOST : nextWait(of, info, timeout);
}

VkResult Present(VkQueue queue, const VkPresentInfoKHR* info) {
  return lost ? VK_ERROR_DEVICE_LOST : nextPresent(queue, info);
}

PFN_vkVoidFunction FindDeviceFunction(VkDevice, const char* name);
PFN_vkVoidFunction FindInstanceFunction(VkInstance, const char* name);

PFN_vkVoidFunction FindOwn(const char* name) {
  const auto is = [&](const char* other) { return std::strcmp(name, other) == 0; };
  const auto own = [](auto function) { return reinterpret_cast<PFN_vkVoidFunction>(function); };
  if (is("vkGetInstanceProcAddr")) return own(FindInstanceFunction);
  if (is("vkGetDeviceProcAddr")) return own(FindDeviceFunction);
  if (is("vkCreateInstance")) return own(CreateInstance);
  if (is("vkCreateDevice")) return own(CreateDevice);
  if (is("vkGetPhysicalDeviceProperties")) return own(GetProperties);
  if (is("vkGetPhysicalDeviceSurfaceSupportKHR")) return own(GetSurfaceSupport);
  if (is("vkQueueSubmit2")) return own(Submit);
  if (is("vkWaitSemaphores")) return own(Wait);
  if (is("vkQueuePresentKHR")) return own(Present);
  return nullptr;
}

PFN_vkVoidFunction FindDeviceFunction(VkDevice of, const char* name) {
  const PFN_vkVoidFunction found = FindOwn(name);
  return found ? found : nextDevice(of, name);
}

PFN_vkVoidFunction FindInstanceFunction(VkInstance of, const char* name) {
  const PFN_vkVoidFunction found = FindOwn(name);
  return found || !of ? found : nextInstance(of, name);
}

}  // namespace

extern "C" __attribute__((visibility("default"))) VkResult vkNegotiateLoaderLayerInterfaceVersion(
    VkNegotiateLayerInterface* version) {
  version->loaderLayerInterfaceVersion = 2;
  version->pfnGetInstanceProcAddr = FindInstanceFunction;
  version->pfnGetDeviceProcAddr = FindDeviceFunction;
  version->pfnGetPhysicalDeviceProcAddr = nullptr;
  return VK_SUCCESS;
}
